/*
 * Runs the start script as a process of its own and treats it as a terminal would, with requests
 * from outside and signals. Each test gets a fresh folder for projects and settings, and `answers`
 * waits until the server is there or gone. All tests share one port, so the next may start only
 * when the last server no longer answers.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";

const PORT = 18_417;
const address = `localhost:${PORT}`;
let folder: string;
let start: ChildProcess;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "velmora-start-"));
  start = spawn(process.execPath, ["tools/start.mjs", "--osc-in-port", String(PORT + 1)], {
    stdio: "ignore",
    env: {
      ...process.env,
      VELMORA_PORT: String(PORT),
      VELMORA_PROJECTS_DIR: folder,
      XDG_CONFIG_HOME: folder,
    },
  });
  await answers(true);
});
afterEach(async () => {
  start.kill("SIGKILL");
  // The killed process is the script's; the server must be gone as well before the port and the
  // folder can be used again.
  await answers(false);
  await rm(folder, { recursive: true });
});

const post = (path: string, body: object) =>
  fetch(`http://${address}${path}`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(body),
  });

const answers = (expected: boolean) =>
  vi.waitFor(
    async () => {
      // Any reply counts as there, whatever its status; only a failed connection counts as gone.
      const isThere = await fetch(`http://${address}/config`).then(
        () => true,
        () => false,
      );
      expect(isThere).toBe(expected);
    },
    { timeout: 60_000, interval: 100 },
  );

test("the server comes back after a restart, and saves what waits when it is ended then", async () => {
  expect((await post("/api/project/new", { name: "Tide" })).status).toBe(200);
  const room = new WebSocket(`ws://${address}`);
  await once(room, "open");
  // Listened for before the restart is asked for, or the event could pass unnoticed. Waiting for
  // it also keeps the old server from being taken for the new one.
  const goesDown = once(room, "close");
  expect((await post("/api/restart", {})).status).toBe(200);
  await goesDown;
  await answers(true);

  const note = { id: "n1", type: "text", text: "breathe", x: 1, y: 1 };
  expect((await post("/api/annotations/Tide", { items: [note] })).status).toBe(200);
  start.kill("SIGTERM");
  // Code 0 and no signal: the process has ended by itself and was not struck down.
  expect(await once(start, "exit")).toEqual([0, null]);
  expect(await readFile(join(folder, "Tide/annotations.json"), "utf8")).toContain("breathe");
});

test("the server ends with the terminal's process, whatever has ended that", async () => {
  // This signal cannot be caught, so the script has no chance to tell the server.
  start.kill("SIGKILL");
  await answers(false);
});
