/*
 * Builds the server, starts it through the script and watches it from outside: its words, its exit
 * code, its answers and the files it leaves. The tests use one port and one folder in turn, so
 * each ends by waiting until nothing answers there any more. Every process goes through `begin`,
 * which notes it down so that it is killed at the end even if a test fails.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { portForTests } from "../server/portForTests.ts";

const root = join(import.meta.dirname, "..");
/** Where a server is started, beside the built one that the other tests use. */
const place = join(root, ".cache/started-server");
const program = join(place, "start.mjs");
const folder = mkdtempSync(join(tmpdir(), "velmora-start-"));
const started: ChildProcess[] = [];
let port: number;

beforeAll(async () => {
  mkdirSync(join(folder, "projects/Tide"), { recursive: true });
  writeFileSync(join(folder, "projects/Tide/score.svg"), "<svg/>");
  await build({
    absWorkingDir: root,
    entryPoints: ["server/main.ts"],
    outfile: join(place, "main.js"),
    bundle: true,
    format: "esm",
    platform: "node",
    packages: "external",
  });
  copyFileSync(join(root, "tools/start.mjs"), program);
  writeFileSync(join(place, "serve.mjs"), 'import "./main.js";');
  port = await portForTests();
});
afterAll(() => {
  for (const child of started) child.kill("SIGKILL");
  rmSync(folder, { recursive: true });
});

function begin(command: string, args: readonly string[]) {
  const child = spawn(command, args, {
    env: {
      ...process.env,
      VELMORA_PORT: String(port),
      VELMORA_PROJECTS_DIR: join(folder, "projects"),
      XDG_CONFIG_HOME: folder,
    },
  });
  started.push(child);
  return child;
}

function start() {
  const child = begin(process.execPath, [program, "--osc-in-port", String(port)]);
  // The exit is listened for from the start, so `code` can be awaited long after the process has
  // gone. It is null if a signal ended it.
  const run = { child, said: "", code: new Promise<number | null>((resolve) => child.on("exit", resolve)) };
  // Both streams go into one text that only grows, so a test can count how often something has
  // been said.
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (data) => (run.said += data));
  return run;
}

/**
 * A refused connection is tried again; any reply, whatever its status, ends the wait.
 */
const answers = () =>
  vi.waitFor(() => fetch(`http://127.0.0.1:${port}/config`), { timeout: 20_000, interval: 50 });

test("says where to open it, restarts on request, and Ctrl-C writes what waits", async () => {
  const first = start();
  await vi.waitFor(() => expect(first.said).toMatch(`http://localhost:${port}/`), 20_000);

  // The first server still holds the port, so this one must give up with code 1 and a plain
  // sentence.
  const second = start();
  expect(await second.code).toBe(1);
  expect(second.said).toMatch(`Port ${port} is already in use`);
  // A line such as "    at listen (net.js)" would be a stack trace.
  expect(second.said).not.toMatch(/^ +at /m);

  const { console: address } = await (await fetch(`http://127.0.0.1:${port}/api/server-info`)).json();
  const restarted = await fetch(new URL("/api/restart", address), { method: "POST" });
  expect(await restarted.json()).toEqual({ ok: true });
  // The text holds the words of the first start as well, so two matches mean one restart.
  await vi.waitFor(() => expect(first.said.match(/Velmora is running/g)).toHaveLength(2), 20_000);
  await answers();

  const page = new WebSocket(`ws://127.0.0.1:${port}/`);
  await new Promise((resolve) => page.on("open", resolve));
  const item = { id: "a1", scope: "shared", text: "breathe" };
  // The server's echo shows that it has taken the annotation in. Ending it before that would test
  // nothing about what waits to be written.
  const back = new Promise<void>((resolve) =>
    page.on("message", (data) => String(data).includes("annotation_add") && resolve()),
  );
  page.send(JSON.stringify({ type: "annotation_add", project: "Tide", item }));
  await back;
  first.child.kill("SIGINT");
  expect(await first.code).toBe(0);
  expect(readFileSync(join(folder, "projects/Tide/annotations.json"), "utf8")).toMatch("breathe");
  await expect(fetch(`http://127.0.0.1:${port}/config`)).rejects.toThrow();
});

test("the server ends with the process that the terminal knows, whatever has ended that", async () => {
  const { child } = start();
  await answers();
  // The script cannot react to this signal, so the server has to notice the loss by itself.
  child.kill("SIGKILL");
  await vi.waitFor(() => expect(fetch(`http://127.0.0.1:${port}/config`)).rejects.toThrow(), 10_000);
});

// With `head`, the reader leaves after one line and the pipe breaks. In the other case the pipe
// stays open, but this test never reads it, so it can fill up.
test.runIf(process.platform === "linux").each([
  { terminal: "closed", command: `"${process.execPath}" "${program}" | head -n 1` },
  // Nobody reads what comes out of this one.
  { terminal: "paused", command: `"${process.execPath}" "${program}"` },
])("a room does not wait for a terminal that is $terminal", async ({ command }) => {
  // `script` runs the command in a terminal of its own, which writing to a plain pipe would not
  // give.
  const terminal = begin("script", ["--quiet", "--flush", "--command", command, "/dev/null"]);
  await answers();
  const hasALogLine = { method: "POST", headers: { "content-type": "application/json" }, body: "{}" };
  // So many requests that output for them can pile up where nobody reads it. The status of the
  // replies does not matter here.
  for (let count = 0; count < 1000; count++) {
    // Each request has 2 s of its own. A server stuck in writing would miss that, and the aborted
    // fetch fails the test.
    const signal = AbortSignal.timeout(2000);
    await fetch(`http://127.0.0.1:${port}/api/project/.x/new-page`, { ...hasALogLine, signal });
  }
  terminal.kill("SIGKILL");
  await vi.waitFor(() => expect(fetch(`http://127.0.0.1:${port}/config`)).rejects.toThrow(), 10_000);
});
