/*
 * Checks on a running test server that work on a demo ends up in a copy among the user's projects,
 * while the demo's own files stay unchanged. Each test describes its folders as paths with
 * contents, then compares what HTTP answers with what lies on disk. The later tests turn to the
 * projects folder itself: one that does not exist yet, and one that goes away and comes back while
 * the server runs.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { serverForTests } from "../../serverForTests.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;
afterEach(() => server.end());

const DRAWING = '<svg xmlns="http://www.w3.org/2000/svg"><rect id="boat"/></svg>';

test("what is done with a demo stands in the user's own folder, and the demo stays as it came", async () => {
  server = await serverForTests({
    "projects/Tide/score.svg": DRAWING,
    "demos/demo-sea/score.svg": DRAWING,
    "demos/demo-sea/preferences.json": "{}",
    "demos/demo-sky/score.svg": DRAWING,
  });
  const preferences = join(server.root, "demos/demo-sea/preferences.json");
  // A time 123.9 ms past the second, finer than whole milliseconds. The etag taken from this file
  // below must still be accepted when the preferences are saved, although a copy may have taken
  // the demo's place by then.
  utimesSync(preferences, 1_700_000_000.1239, 1_700_000_000.1239);
  // Playing alone makes no copy.
  expect((await server.post("/api/ui-state/demo-sky", { boat: { visible: false } })).body.ok).toBe(true);
  expect((await server.get("/api/ui-state/demo-sky")).body).toEqual({ boat: { visible: false } });
  expect(readdirSync(join(server.root, "projects"))).toEqual(["Tide"]);

  const madeFrom = (await fetch(`${server.address}/scores/demo-sea/preferences.json`)).headers.get("etag")!;
  // Three first writes at once, each of which calls for a copy of the demo. They must end up in
  // the same copy, and none may be undone by the copying for another.
  const saves = await Promise.all([
    server.post("/api/project/demo-sea/patch-svg-id", { oldId: "boat", newId: "rotate(dur:2)" }),
    server.post(`/save-preferences/demo-sea?madeFrom=${encodeURIComponent(madeFrom)}`, {
      projectTitle: "Sea",
    }),
    server.post("/api/annotations/demo-sea", { items: [{ id: "a", text: "slower" }] }),
  ]);
  expect(saves.map(({ status }) => status)).toEqual([200, 200, 200]);
  expect((await server.get("/scores/demo-sea/score.svg")).body).toContain("rotate(dur:2)");
  expect((await server.get("/api/projects")).body).toContainEqual({ name: "demo-sea", title: "Sea" });
  expect(readFileSync(join(server.root, "demos/demo-sea/score.svg"), "utf8")).toBe(DRAWING);
  // No new file either: the annotations must not have been put beside the demo's drawing.
  expect(readdirSync(join(server.root, "demos/demo-sea")).sort()).toEqual(["preferences.json", "score.svg"]);
});

test("a demo that is kept because of a note has its first state when somebody draws over it", async () => {
  // The same drawing with a cue on its boat, so that it can be told from the one written over it.
  const cued = DRAWING.replace('id="boat"', 'id="boat" data-velmora="rotate(dur:2)"');
  server = await serverForTests({ "demos/demo-sea/score.svg": cued });
  await server.get("/api/lost-cues/demo-sea");
  await server.post("/api/annotations/demo-sea", { items: [{ id: "a", text: "slower" }] });
  // Written straight to the disk, past the server, as another program would do it. The cue is now
  // gone from the copy, and the versions must still offer the drawing as it came.
  writeFileSync(join(server.root, "projects/demo-sea/score.svg"), DRAWING);
  const { versions } = (await server.get("/api/versions/demo-sea")).body;
  expect((await server.get(`/scores/demo-sea/versions/${versions[0]?.file}`)).body).toBe(cued);
});

test.each([
  ["Documents/Pieces", 200],
  // Nobody has seen that disk yet.
  ["/media/stick/Pieces", 423],
])("a first project in %s is answered with %i", async (folder, status) => {
  const root = mkdtempSync(join(tmpdir(), "velmora-home-"));
  // A relative folder lands inside the temporary root, where it can be made. An absolute one
  // ignores the root: resolve(root, "/media/stick/Pieces") is "/media/stick/Pieces".
  server = await serverForTests({}, { projectsDir: resolve(root, folder) });
  expect((await server.post("/api/project/new", { name: "Dunes" })).status).toBe(status);
  rmSync(root, { recursive: true });
});

test("while the disk of the projects is unplugged, nothing is made in its place", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const stick = { "stick/Tide/score.svg": DRAWING, "demos/demo-sea/score.svg": DRAWING };
  server = await serverForTests(stick);
  const [folder, out] = [join(server.root, "stick"), join(server.root, "out")];
  await server.host.post("/api/server-config", { projectsDir: folder });
  const isAway = async () => (await server.host.get("/api/server-config")).body.isAway;
  expect(await isAway()).toBe(false);

  // Renaming the folder does what unplugging its disk would do: the path that the server knows
  // leads nowhere.
  renameSync(folder, out);
  expect(await isAway()).toBe(true);
  // A new project, the first change to a demo and a change to a known project: three ways that
  // could each make the missing folder again.
  for (const write of [
    server.post("/api/project/new", { name: "Dunes" }),
    server.post("/api/project/demo-sea/patch-svg-id", { oldId: "boat", newId: "rotate(dur:2)" }),
    server.post("/api/project/Tide/patch-svg-id", { oldId: "boat", newId: "rotate(dur:2)" }),
  ])
    expect((await write).body).toMatchObject({ ok: false, error: expect.stringContaining("is not there") });
  // A folder made here would be in the way when the real one comes back on the next line.
  expect(existsSync(folder)).toBe(false);

  renameSync(out, folder);
  expect(await isAway()).toBe(false);
  // The projects are found again without a new start or another change of the settings.
  expect((await server.get("/api/projects")).body[0]).toEqual({ name: "Tide" });
  expect((await server.post("/api/project/new", { name: "Dunes" })).body).toEqual({ ok: true });
  warnings.mockRestore();
});
