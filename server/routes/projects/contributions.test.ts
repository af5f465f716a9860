/*
 * Starts a real server on a temporary projects folder and sends it whole lists of annotations and
 * audio objects over HTTP. Before each test a new folder with one project is made and a server is
 * started on it; afterwards the server is closed before its folder is removed. Requests go through
 * one helper that merges the HTTP status into the JSON reply, so one comparison covers both. The
 * tests look at large lists that must survive a round trip, and at refusals that must leave
 * nothing behind.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServer, startServer } from "../../startServer.ts";

let root: string;
let server: RunningServer;

beforeEach(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  root = mkdtempSync(join(tmpdir(), "velmora-lists-"));
  mkdirSync(join(root, "Étude"));
  writeFileSync(join(root, "Étude/score.svg"), "<svg/>");
  // Port 0 lets the system pick a free port, which is why addresses are built from server.port.
  server = await startServer({ port: 0, projectsDir: root, publicDir: root });
});

afterEach(async () => {
  await server.close();
  rmSync(root, { recursive: true });
  vi.restoreAllMocks();
});

async function ask(path: string, body?: string) {
  const headers = { "content-type": "application/json" };
  const address = `http://127.0.0.1:${server.port}/api/${path}`;
  const reply = await fetch(address, body === undefined ? {} : { method: "POST", headers, body });
  return { status: reply.status, ...(await reply.json()) };
}

test("lists of ink, larger than other requests may be, come back as they were sent", async () => {
  const lists = ["annotations/%C3%89tude", "audio-objects/%C3%89tude"].map((path, pressure) => {
    // Some 25 characters a point, 1,000 points a stroke and 40 strokes make about a million bytes
    // a list. The pressure, 0 or 1, tells the two lists apart.
    const points = Array.from({ length: 1_000 }, (_, at) => ({ x: at + 0.5, y: at, p: pressure }));
    const items = Array.from({ length: 40 }, (_, at) => ({
      id: `ink${at}`,
      scope: "local",
      stroke: { points },
    }));
    return { path, items };
  });
  // Both lists are saved before either is read, so one that overwrote the other would show.
  for (const { path, items } of lists) {
    const list = JSON.stringify({ version: 1, savedAt: 1, items, removed: [] });
    expect(await ask(path, list)).toEqual({ status: 200, ok: true });
  }
  for (const { path, items } of lists) {
    const kept = await ask(path);
    expect(kept).toMatchObject({ status: 200, version: 1, savedAt: expect.any(Number) });
    // Compared as text, so that the order of keys counts too, and a failure prints a boolean
    // rather than a huge difference.
    expect(JSON.stringify(kept.items) === JSON.stringify(items)).toBe(true);
  }
});

test.each([
  ["annotations/%C3%89tude", '{"items":[{"id":"a"', 400, "The request is not complete JSON."],
  ["annotations/%C3%89tude", '{"items":{}}', 400, "items must be a list"],
  ["annotations/unknown_project", '{"items":[]}', 404, 'There is no project "unknown_project".'],
  ["annotations/shared", '{"items":[]}', 400, '"shared" cannot be the name of a project.'],
])("%s refuses %s", async (path, body, status, error) => {
  expect(await ask(path, body)).toEqual({ status, ok: false, error });
  // A refusal makes neither a folder for the unknown project nor a file in the known one.
  expect(readdirSync(root)).toEqual(["Étude"]);
  expect(readdirSync(join(root, "Étude"))).toEqual(["score.svg"]);
});

test("an item that could not be saved, or would stop the clock while it is, is refused with its list", async () => {
  const large = JSON.stringify({ id: "large", text: "x".repeat(2 ** 21) });
  const deep = `{"id":"deep","in":${"[".repeat(20_000)}${"]".repeat(20_000)}}`;
  for (const item of [large, deep]) {
    const answer = await ask("annotations/%C3%89tude", `{"items":[{"id":"a"},${item}],"removed":[]}`);
    expect(answer).toEqual({
      status: 400,
      ok: false,
      error: expect.stringMatching(/^An item of this list is/),
    });
  }
  // The small item "a" stood first in both lists and was fine by itself, yet it is not kept
  // either.
  expect((await ask("annotations/%C3%89tude")).items).toEqual([]);
});
