import { reasonOf } from "../../core/askServer.ts";
import type { Say } from "./message.ts";

/** Asks a JSON route, with a body by POST, and gives its answer whatever its status. */
export async function askRoute<T>(path: string, request?: RequestInit): Promise<Partial<T>> {
  const answer = await fetch(path, request).catch(() => {
    throw new Error("The server does not answer.");
  });
  if (!answer.headers.get("content-type")?.includes("application/json")) {
    throw new Error(
      answer.status === 404
        ? "the running server is an older version — restart it once manually"
        : `server error ${answer.status}`,
    );
  }
  return answer.json();
}

/** Asks the server to do something, and throws its reason when it did not. */
export async function order<T>(path: string, body?: unknown, method = "POST"): Promise<Partial<T>> {
  const answer = await askRoute<T & { ok: boolean; error: string }>(path, {
    method,
    ...(body === undefined
      ? {}
      : { headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) }),
  });
  if (answer.ok !== true) throw new Error(answer.error ?? "");
  return answer;
}

/** A section's first look at its route. When that fails, the section stays as it was. */
export async function lookUp<T>(path: string, show: (answer: Partial<T>) => unknown): Promise<void> {
  try {
    await show(await askRoute<T>(path));
  } catch (error) {
    console.warn(`[console] ${path} gave no answer:`, error);
  }
}

/** Does something for the person at the page, and says beside it when that failed. */
export async function attempt(
  say: Say,
  action: () => Promise<void>,
  unexplained = "it failed",
): Promise<void> {
  try {
    await action();
  } catch (error) {
    say(`✗ ${reasonOf(error, unexplained)}`, "error");
  }
}
