/*
 * Runs backups against a temporary project folder and reads back the copies and their metadata
 * files. The steps of the test build on one another, since later backups meet the copies left by
 * earlier ones.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { backupAudioFile } from "./audioBackup.ts";
import { makeProjectPaths } from "./projectPaths.ts";

let root: string;
beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  root = mkdtempSync(join(tmpdir(), "velmora-audio-"));
  mkdirSync(join(root, "Tide/audio/pool1"), { recursive: true });
  // Each file contains its own path, so a copy shows which file it came from.
  for (const name of ["audio/pool1/kick.wav", "audio/pool1/kick.flac", "score.svg"]) {
    writeFileSync(join(root, "Tide", name), name);
  }
});
afterEach(() => {
  rmSync(root, { recursive: true });
  vi.restoreAllMocks();
});

test("a copy is kept with what is known about it, and only of the project's sounds", async () => {
  const paths = makeProjectPaths({ userDir: root, demosDir: root });
  // The caller's `originalPath` must lose to the real one, as the record below shows.
  const backUp = (path: string) => backupAudioFile(paths, "Tide", path, { bpm: 120, originalPath: "mine" });
  // In turn: a missing file, one outside "audio", an absolute path, and the folder "audio" itself.
  // They are refused before ".backup" is made.
  for (const path of ["gone.wav", "../score.svg", "/etc/hostname", "."])
    expect(await backUp(path)).toBe(false);
  const kept = join(root, "Tide/audio/.backup");
  expect(existsSync(kept)).toBe(false);

  expect(await backUp("pool1/kick.wav")).toBe(true);
  expect(await backUp("pool1/kick.flac")).toBe(true);
  expect(readFileSync(join(kept, "pool1/kick.wav"), "utf8")).toBe("audio/pool1/kick.wav");
  expect(JSON.parse(readFileSync(join(kept, "pool1/kick.metadata.json"), "utf8"))).toEqual({
    bpm: 120,
    originalPath: "pool1/kick.wav",
    backedUpAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/),
  });
  // "kick.metadata.json" already tells of kick.wav, so the flac's record gets the longer name.
  expect(readFileSync(join(kept, "pool1/kick.flac.metadata.json"), "utf8")).toContain('"pool1/kick.flac"');

  const copies = () => readdirSync(join(kept, "pool1")).filter((name) => /^kick.*wav$/.test(name));
  // An unchanged sound replaces its copy without leaving a second one.
  expect(await backUp("pool1/kick.wav")).toBe(true);
  expect(copies()).toEqual(["kick.wav"]);
  writeFileSync(join(root, "Tide/audio/pool1/kick.wav"), "another");
  expect(await backUp("pool1/kick.wav")).toBe(true);
  // After a change, the earlier copy stays under another name beside the new one.
  expect(copies().map((name) => readFileSync(join(kept, "pool1", name), "utf8"))).toEqual([
    "audio/pool1/kick.wav",
    "another",
  ]);
});
