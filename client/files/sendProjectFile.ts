import { explainProxy, Refusal } from "../core/askServer.ts";

/** Puts a file into a project on the server, at a path in its folder. Throws with the server's reason. */
export async function sendProjectFile(project: string, path: string, file: File): Promise<void> {
  const form = new FormData();
  form.append("path", path);
  form.append("file", file, file.name);
  const address = `/api/project/${encodeURIComponent(project)}/file`;
  const answer = await fetch(address, { method: "POST", body: form }).catch(() => {
    throw new Error("The server does not answer.");
  });
  if (answer.ok) return;
  const reply: { error?: string } = await answer.json().catch(() => ({}));
  throw new Refusal(
    reply.error || explainProxy(answer.status) || "the server did not take this file",
    answer.status,
  );
}
