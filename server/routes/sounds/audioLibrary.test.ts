/*
 * Asks a running server for its sound files and compares the answers with what lies on the disk.
 * The tests share one server and one folder, and run in order: an upload makes the folder "new"
 * that the tree then shows, and the last test moves a take that the first one lists. Sounds of the
 * same pool name lie in the shared and the external folder, so that an answer tells which of them
 * was used.
 */
import { existsSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { encodeWAV } from "../../../client/library/recorder/encodeWAV.ts";
import { form, serverForTests } from "../../serverForTests.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;
/**
 * Leads to the disk itself, past the routes, to prepare files and to see what a request really
 * did.
 */
const inAudio = (path: string) => join(server.root, "projects/Tide/audio", path);

beforeAll(async () => {
  server = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "projects/Tide/audio/pool 1/take 10.wav": "",
    "projects/Tide/audio/pool 1/take 2.WAV": "",
    "projects/Tide/audio/pool 1/readme.txt": "",
    "projects/Tide/audio/kick.wav": "old kick",
    "projects/shared/audio/bells/c.flac": "shared",
    "external/bells/a.ogg": "outside",
    "external/notes.txt": "secret",
  });
});
afterAll(() => server.end());

test("a pool is listed from the project, else from the external folder, else from the shared one", async () => {
  const list = async (folder: string) => (await server.get(`/api/audio-list/Tide/${folder}`)).body.files;
  // The ending counts in capitals too, the text file is left out, and 2 comes before 10 although
  // "1" sorts before "2" as text.
  expect(await list("pool 1")).toEqual(["take 2.WAV", "take 10.wav"]);
  // The project has no "bells" and no external folder is chosen yet, so the shared one answers.
  // The same question gets "a.ogg" once the external folder is set.
  expect(await list("bells")).toEqual(["c.flac"]);
  const external = join(server.root, "external");
  expect((await server.get("/ext-audio/bells/a.ogg")).status).toBe(404);
  expect((await server.host.post("/api/audio-search-path", { audioPath: external })).body).toEqual({
    ok: true,
    path: external,
    directories: ["bells"],
    files: [],
  });
  expect(await list("bells")).toEqual(["a.ogg"]);
  // A folder that does not exist is refused without losing the earlier choice, as the next line
  // shows.
  expect((await server.host.post("/api/audio-search-path", { audioPath: "/no/such" })).body.ok).toBe(false);
  expect((await server.host.get("/api/audio-search-path")).body).toEqual({ active: true, path: external });
  expect((await server.get("/ext-audio/bells/a.ogg")).status).toBe(200);
  // The second path leads to a sound that does exist, outside the external folder: the 404 comes
  // from the way there, not from a missing file.
  for (const closed of ["notes.txt", "..%2fprojects/Tide/audio/kick.wav", ""]) {
    expect((await server.get(`/ext-audio/${closed}`)).status, closed).toBe(404);
  }
  expect((await server.get("/shared/audio/bells/c.flac")).body).toBe("shared");
  await server.host.ask("DELETE", "/api/audio-search-path");
  expect((await server.get("/ext-audio/bells/a.ogg")).status).toBe(404);
  expect((await server.get("/api/audio-list/Tide/none")).status).toBe(404);
});

test("the library tells how long its files sound", async () => {
  // 22,050 samples at 44,100 a second are the half second expected below; the same channel is
  // given twice for two channels.
  const channel = new Float32Array(22_050);
  const half = encodeWAV([channel, channel], 44_100);
  const upload = form(["audio", new File([half], "half.wav")]);
  expect((await server.post("/api/upload-audio/Tide?subdir=new%2Ftakes", upload)).body.path).toBe(
    "new/takes/half.wav",
  );
  // What a power cut leaves of a recording: a head, and zeros.
  writeFileSync(inAudio("new/takes/cut.wav"), Buffer.from(await half.slice(0, 36).arrayBuffer()));
  // Here truncating makes the file longer: zeros fill it up to a gigabyte. Its head still tells
  // the channels, but no duration is expected.
  truncateSync(inAudio("new/takes/cut.wav"), 2 ** 30);
  const listed = async () => (await server.get("/api/audio-tree/Tide/new/takes")).body;
  // The names must be there at once, whether or not the lengths are known yet.
  expect(await listed()).toMatchObject({ directories: [], files: ["cut.wav", "half.wav"] });
  // Nobody waits for what takes long to read: it is told later.
  await vi.waitFor(
    async () =>
      expect((await listed()).fileMeta).toEqual({
        "cut.wav": { channels: 2, mtime: expect.any(Number) },
        "half.wav": { duration: 0.5, channels: 2, mtime: expect.any(Number) },
      }),
    15_000,
  );
  expect((await server.get("/api/audio-tree/Tide")).body.directories).toEqual(["new", "pool 1"]);
  expect((await server.get("/api/audio-tree/Nowhere")).status).toBe(404);
});

test("an upload never replaces a file unasked", async () => {
  const send = (query: string, name: string, ...more: Parameters<typeof form>) =>
    server.post(`/api/upload-audio/Tide${query}`, form(["audio", new File(["new kick"], name)], ...more));
  expect(await send("", "kick.wav")).toMatchObject({ status: 409, body: { exists: true, path: "kick.wav" } });
  // Counting starts at 2, so the first free name beside "kick.wav" is "kick-2.wav".
  expect((await send("?autoIncrement=true", "kick.wav")).body.path).toBe("kick-2.wav");
  expect(readFileSync(inAudio("kick.wav"), "utf8")).toBe("old kick");
  // This overwriting also makes the ".backup" folder; the removal below would throw without it.
  expect((await send("", "kick.wav", ["overwrite", "true"])).body.path).toBe("kick.wav");
  expect(readFileSync(inAudio("kick.wav"), "utf8")).toBe("new kick");
  // No copy can be kept where a file lies in the place of the folder for copies.
  rmSync(inAudio(".backup"), { recursive: true });
  writeFileSync(inAudio(".backup"), "");
  writeFileSync(inAudio("kick.wav"), "the only take");
  // If the copy fails, the upload has to fail before the old file is touched, or the only take
  // would be lost.
  expect((await send("", "kick.wav", ["overwrite", "true"])).status).toBe(500);
  expect(readFileSync(inAudio("kick.wav"), "utf8")).toBe("the only take");
  expect((await send("", "score.svg")).status).toBe(400);
  expect((await send("?subdir=..%2F..", "kick.wav")).status).toBe(400);
});

test("what is thrown away can come back, also a whole folder", async () => {
  const post = async (route: string, body: object) =>
    (await server.post(`/api/audio-${route}/Tide`, body)).status;
  expect(await post("mkdir", { path: "drums" })).toBe(200);
  expect(await post("trash", { path: "drums" })).toBe(200);
  // The folder above is made along with "deep", so making "drums" again on the next line meets a
  // name already taken.
  expect(await post("mkdir", { path: "drums/deep" })).toBe(200);
  expect(await post("mkdir", { path: "drums" })).toBe(409);
  expect(await post("move", { path: "pool 1/take 10.wav", targetDir: "drums" })).toBe(200);
  expect(await post("move", { path: "pool 1/take 10.wav", targetDir: "drums" })).toBe(404);
  expect(await post("trash", { path: "drums" })).toBe(200);
  // Two folders of one name were thrown away, and a number keeps them apart in the trash.
  expect((await server.get("/api/audio-trash/Tide")).body).toEqual({
    directories: [],
    files: [{ path: "drums" }, { path: "drums-2" }],
  });
  expect((await server.get("/api/audio-tree/Tide")).body.directories).not.toContain("drums");
  expect(await post("mkdir", { path: "drums" })).toBe(200);
  // A new "drums" lies in the old place, and restoring does not replace it; with another target
  // folder there is room.
  expect(await post("restore", { path: "drums" })).toBe(409);
  expect(await post("restore", { path: "drums", targetDir: "pool 1" })).toBe(200);
  expect(existsSync(inAudio("pool 1/drums/take 10.wav"))).toBe(true);
  // The audio folder itself, ways out of it, something already in the trash and a value that is no
  // text: none can be thrown away.
  for (const path of ["", "..", "../score.svg", ".trash/drums-2", 7]) {
    expect(await post("trash", { path }), String(path)).toBeGreaterThanOrEqual(400);
  }
});
