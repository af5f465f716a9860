/*
 * Starts one server whose project Tide has a score but no sounds, so that each question about Tide
 * has to be answered from the shared audio folder.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { wavFile } from "../../../tools/wavFile.mjs";
import { serverForTests } from "../../serverForTests.ts";

let server: Awaited<ReturnType<typeof serverForTests>>;

beforeAll(async () => {
  server = await serverForTests({
    "projects/Tide/score.svg": "<svg/>",
    "projects/shared/audio/notes.txt": "secret",
  });
  const write = (file: string, bytes: Uint8Array) =>
    writeFileSync(join(server.root, "projects/shared/audio", file), bytes);
  write("tape.wav", wavFile([0, 0.5, -0.25, 0], 48_000));
  // Three frames of silence behind a title.
  const title = [...Buffer.from("ID3"), 3, 0, 0, 0, 0, 0, 6, ...Buffer.from("Melody")];
  const frame = [0xff, 0xfb, 0x90, 0x64, ...Array(413).fill(0)];
  write("tape.mp3", Uint8Array.from([...title, ...frame, ...frame, ...frame]));
});
afterAll(() => server.end());

test("the server finds in long sounds what no page should fetch them for", async () => {
  const ask = async (path: string) => (await fetch(`${server.address}/api/audio-${path}`)).arrayBuffer();
  // Each sample has its own level here: the highest, 0, 0.5, 0, 0, come before the lowest, 0, 0,
  // -0.25, 0.
  expect(
    [...new Float32Array(await ask("look/Tide/tape.wav"))].map((level) => Number(level.toFixed(2))),
  ).toEqual([0, 0.5, 0, 0, 0, 0, -0.25, 0]);
  // The title takes 10 + 6 = 16 bytes and a frame 4 + 413 = 417. Frames begin at 16, 433 and 850,
  // and 1267 is where the third ends.
  expect([...new Uint32Array(await ask("frames/Tide/tape.mp3"))]).toEqual([16, 433, 850, 1267]);
  expect((await ask("frames/Tide/tape.wav")).byteLength).toBe(0);
  for (const closed of ["look/Tide/notes.txt", "look/Tide/none.wav", "look/None/tape.wav"])
    expect((await server.get(`/api/audio-${closed}`)).status, closed).toBe(404);
});
