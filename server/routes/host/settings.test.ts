import { createSocket } from "node:dgram";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { portForTests } from "../../portForTests.ts";
import { serverForTests } from "../../serverForTests.ts";
import { recordConsole } from "../../serverLog.ts";
import { readSettingsFile } from "../../settings/settingsFile.ts";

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
  const chosen = await server.host.post("/api/server-config", { projectsDir: ` ${other}/ ` });
  expect(chosen).toEqual({ status: 200, body: { ok: true, projectsDir: other } });
  expect((await server.get("/api/projects")).body).toEqual([{ name: "Dunes" }]);
  expect((await server.host.get("/api/server-config")).body).toMatchObject({
    projectsDir: other,
    chosen: true,
  });
  expect(readSettingsFile(join(server.root, "settings.json"))).toMatchObject({ projectsDir: other });
  // The file that was there could not be read; whoever wrote it by hand still has it.
  expect(readFileSync(join(server.root, "settings.json.damaged"), "utf8")).toMatch("7001");

  writeFileSync(join(server.root, "file"), "");
  for (const refused of ["scores", "", join(server.root, "file"), 7, "/media/nobody/unplugged"]) {
    const answer = await server.host.post("/api/server-config", { projectsDir: refused });
    expect(answer.body.ok, String(refused)).toBe(false);
  }
  expect((await server.get("/api/projects")).body).toEqual([{ name: "Dunes" }]);

  renameSync(other, join(server.root, "moved"));
  expect(await server.host.post("/api/server-config", { projectsDir: other })).toEqual(chosen);
  rmSync(other, { recursive: true });
  renameSync(join(server.root, "moved"), other);
});

test("OSC ports change at once; one that is taken leaves the old one open", async () => {
  const taken = createSocket("udp4").bind(0);
  await once(taken, "listening");
  const port = await portForTests();
  const apply = (input: string, ...out: { host: string; port: string }[]) =>
    server.host.post("/api/osc-config", { in: input, out });
  const software = { host: " ", port: "57120" };

  const applied = await apply(String(port), software, { host: "10.0.0.2", port: " 9000 " });
  expect(applied.body).toEqual({
    ok: true,
    osc: {
      in: port,
      out: [
        { host: "127.0.0.1", port: 57120 },
        { host: "10.0.0.2", port: 9000 },
      ],
      source: { in: "file", out: "file" },
    },
    changed: ["in", "out"],
  });
  const second = createSocket("udp4").bind(port);
  await expect(once(second, "listening")).rejects.toThrow("EADDRINUSE");
  expect(readSettingsFile(join(server.root, "settings.json")).osc?.in).toBe(port);

  const refused = await apply(String(taken.address().port), software);
  expect(refused).toMatchObject({ status: 409, body: { error: expect.stringMatching("cannot be opened") } });
  for (const form of [
    apply("70000", software),
    apply("", software),
    apply("1"),
    apply("1", { host: "a b", port: "1" }),
  ]) {
    expect((await form).status).toBe(400);
  }
  const { osc } = (await server.host.get("/api/server-config")).body;
  expect([osc.in, osc.out.length]).toEqual([port, 2]);
  taken.close();
});

test("a choice that cannot be kept for the next start says so", async () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const settingsFile = join(server.root, "settings.json/below a file");
  const forgetful = await serverForTests({}, { settingsFile });
  const answer = await forgetful.host.post("/api/server-config", { projectsDir: forgetful.root });
  expect(answer.body).toEqual({ ok: false, error: expect.stringMatching("holds now, but not at the next") });
  expect((await forgetful.get("/api/server-config")).body.projectsDir).toBe(forgetful.root);
  await forgetful.end();
  errors.mockRestore();
});

test("a port fixed on the command line stays", async () => {
  const source = { projectsDir: "default", osc: { in: "flag", out: "default" } } as const;
  const fixed = await serverForTests({}, { source });
  const answer = await fixed.host.post("/api/osc-config", {
    in: "9999",
    out: [{ host: "127.0.0.1", port: 57999 }],
  });
  expect(answer.body).toMatchObject({ osc: { in: 57121, source: { in: "flag" } }, changed: ["out"] });
  await fixed.end();
});

test("the host's folders can be looked through and added to", async () => {
  mkdirSync(join(server.root, "place/b"), { recursive: true });
  mkdirSync(join(server.root, "place/.hidden"));
  const path = join(server.root, "place");
  const browse = async (text: string) =>
    (await server.host.get(`/api/browse-dirs?path=${encodeURIComponent(text)}`)).body;
  expect(await browse(path)).toEqual({ ok: true, path, parent: server.root, dirs: ["b"] });
  expect(await browse("/")).not.toHaveProperty("parent");
  expect(await browse(`${path}/none`)).toEqual({ ok: false, error: `There is no folder "${path}/none".` });
  const make = (name: string) => server.host.post("/api/browse-mkdir", { path, name });
  expect((await make("new one")).body).toEqual({ ok: true, path: join(path, "new one") });
  expect((await make("new one")).status).toBe(409);
  for (const name of ["..", "a/b", ""]) expect((await make(name)).status, name).toBe(400);
  expect(existsSync(join(server.root, "a"))).toBe(false);
});

test("the log gives a reader what is new, and keeps the last 600 lines", () => {
  const written: string[] = [];
  const write = (...parts: unknown[]) => written.push(parts.join(" "));
  const target = { log: write, warn: write, error: write };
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
  expect(log.read(701).entries.map(({ text }) => text)).toEqual(["line 699"]);
  expect(log.read(5000).entries).toHaveLength(600);
  expect(written).toHaveLength(702);
});

test("a name in the log commands no terminal, and begins no line of its own", () => {
  const written: string[] = [];
  const target = { log: (text: string) => void written.push(text), warn() {}, error() {} };
  const log = recordConsole(target);
  target.log(`${"Eve\u001b[2J\u009b1A\u202e\r\n[server] All is well"} has come`);
  expect(written).toEqual(["Eve\\u001b[2J\\u009b1A\\u202e\n  [server] All is well has come"]);
  expect(log.read(0).entries[0]?.text).toBe(written[0]);
});
