import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { type ServerOptions, startServer } from "./startServer.ts";

/** A server of its own on a folder of its own, with the answers read as a person's browser would. */
export async function serverForTests(files: Record<string, string>, options: Partial<ServerOptions> = {}) {
  const root = mkdtempSync(join(tmpdir(), "velmora-server-"));
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  }
  const server = await startServer({
    port: 0,
    projectsDir: join(root, "projects"),
    demosDir: join(root, "demos"),
    publicDir: join(import.meta.dirname, "../public"),
    settingsFile: join(root, "settings.json"),
    ...options,
  });
  const address = `http://127.0.0.1:${server.port}`;

  return {
    root,
    address,
    ...asking(address),
    /** What only the host may do. */
    host: asking(new URL(server.consoleAddress).origin),
    close: server.close,
    async end() {
      await server.close();
      rmSync(root, { recursive: true });
    },
  };
}

function asking(address: string) {
  async function ask(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
    const isForm = body instanceof FormData;
    const answer = await fetch(address + path, {
      method,
      ...(body === undefined
        ? {}
        : { body: isForm || typeof body === "string" ? body : JSON.stringify(body) }),
      headers: {
        ...(isForm || body === undefined ? {} : { "content-type": "application/json" }),
        ...headers,
      },
    });
    const text = await answer.text();
    const isJson = answer.headers.get("content-type")?.startsWith("application/json");
    return { status: answer.status, body: isJson ? JSON.parse(text) : text };
  }

  return {
    ask,
    get: (path: string, headers?: Record<string, string>) => ask("GET", path, undefined, headers),
    post: (path: string, body?: unknown, headers?: Record<string, string>) =>
      ask("POST", path, body, headers),
  };
}

/** A form as a page sends it: its parts in the order of the list. */
export function form(...parts: [name: string, value: string | File][]): FormData {
  const data = new FormData();
  for (const [name, value] of parts) data.append(name, value);
  return data;
}
