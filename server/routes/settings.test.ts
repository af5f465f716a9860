/*
 * Asks one running server for its settings and its host's folders, and then tests the log by
 * itself. The server starts with two projects folders and a settings file that breaks off in the
 * middle, so the first change of a setting also has to deal with a damaged file. That change stays
 * in force for the tests after it. The log test needs no server: it hands over a small console of
 * its own and counts what passes through.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { serverForTests } from "../serverForTests.ts";
import { recordConsole } from "../serverLog.ts";
import { readSettingsFile } from "../settings/settingsFile.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;
beforeAll(async () => {
  server = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "other/Dunes/score.svg": "<svg/>",
    "settings.json": '{"osc":{"in":7001}, "projectsDir": ',
  });
});
afterAll(() => server.end());

test("another projects folder holds at once and at the next start", async () => {
  const other = join(server.root, "other");
  // The spaces and the last slash are there on purpose: the answer must hold the bare path.
  const chosen = await server.post("/api/server-config", { projectsDir: ` ${other}/ ` });
  expect(chosen).toEqual({ status: 200, body: { ok: true, projectsDir: other } });
  expect((await server.get("/api/projects")).body).toEqual([{ name: "Dunes" }]);
  expect((await server.get("/api/server-config")).body).toMatchObject({ projectsDir: other, chosen: true });
  expect(readSettingsFile(join(server.root, "settings.json"))).toMatchObject({ projectsDir: other });
  // The file that was there could not be read; whoever wrote it by hand still has it.
  expect(readFileSync(join(server.root, "settings.json.damaged"), "utf8")).toMatch("7001");

  writeFileSync(join(server.root, "file"), "");
  // A relative path, an empty one, a file and a number are refused, and the list of projects
  // afterwards shows that "other" is still in force.
  for (const refused of ["scores", "", join(server.root, "file"), 7]) {
    const answer = await server.post("/api/server-config", { projectsDir: refused });
    expect(answer.body.ok, String(refused)).toBe(false);
  }
  expect((await server.get("/api/projects")).body).toEqual([{ name: "Dunes" }]);
});

test("the host's folders can be looked through and added to", async () => {
  mkdirSync(join(server.root, "place/b"), { recursive: true });
  mkdirSync(join(server.root, "place/.hidden"));
  const path = join(server.root, "place");
  const browse = async (text: string) =>
    (await server.get(`/api/browse-dirs?path=${encodeURIComponent(text)}`)).body;
  // The hidden folder exists but is not listed.
  expect(await browse(path)).toEqual({ ok: true, path, parent: server.root, dirs: ["b"] });
  expect(await browse("/")).not.toHaveProperty("parent");
  expect(await browse(`${path}/none`)).toEqual({ ok: false, error: `There is no folder "${path}/none".` });
  const make = (name: string) => server.post("/api/browse-mkdir", { path, name });
  expect((await make("new one")).body).toEqual({ ok: true, path: join(path, "new one") });
  expect((await make("new one")).status).toBe(409);
  for (const name of ["..", "a/b", ""]) expect((await make(name)).status, name).toBe(400);
  expect(existsSync(join(server.root, "a"))).toBe(false);
});

test("the log gives a reader what is new, and keeps the last 600 lines", () => {
  const written: string[] = [];
  const write = (...parts: unknown[]) => written.push(parts.join(" "));
  const target = { log: write, warn: write, error: write };
  // From here on the target's methods record as well as write, which is why the calls below go
  // through it.
  const log = recordConsole(target);
  target.log("one", { a: 1 });
  target.error("two");
  expect(log.read(0)).toMatchObject({
    entries: [{ text: "one { a: 1 }", level: "log" }, { level: "error" }],
    seq: 2,
  });
  expect(log.read(2)).toEqual({ entries: [], seq: 2 });
  for (let line = 0; line < 700; line++) target.warn(`line ${line}`);
  expect(log.read(0).entries).toHaveLength(600);
  // Two lines and then 700 make 702, so a reader who has seen 701 gets just the last.
  expect(log.read(701).entries.map(({ text }) => text)).toEqual(["line 699"]);
  // A number beyond the last line counts as having seen nothing: the reader gets all that is kept.
  expect(log.read(5000).entries).toHaveLength(600);
  expect(written).toHaveLength(702);
});
