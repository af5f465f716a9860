/*
 * Checks how long a project's sounds are kept, and that a long compressed file shows its look
 * without `decodeAudioData`. A project is opened by setting its name first and then reaching the
 * `opening` moment, whose handler compares that name with the one before. `fetch` is watched or
 * replaced, so that requests can be counted and files made up.
 */
import { afterEach, expect, test, vi } from "vitest";
import { takeProblems } from "../../score/problems.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { audioBufferCache, fetchAudioBuffer, lengthOfSound, letGo, surveySound } from "./audioFiles.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

test("a project's sound is fetched once, also when it was let go or the score is opened anew", async () => {
  const serve = globalThis.fetch;
  const asked = vi.spyOn(globalThis, "fetch").mockImplementation((address) => serve(`/${address}`));
  project.currentProject = "demo-sounds";
  await reachMoment("opening");
  const { duration } = await fetchAudioBuffer("bell.wav");
  letGo("bell.wav");
  expect(audioBufferCache.size).toBe(0);
  expect(await lengthOfSound("bell.wav")).toBe(duration);
  // This `get` finds nothing yet, but starts decoding the file that was kept, so no second request
  // is needed.
  expect(audioBufferCache.get("bell.wav")).toBeUndefined();
  await expect.poll(() => audioBufferCache.get("bell.wav")?.duration).toBe(duration);
  // The same name and folder leave the sounds alone; the other project below clears them.
  await reachMoment("opening");
  expect(audioBufferCache.has("bell.wav")).toBe(true);
  expect(asked).toHaveBeenCalledOnce();

  project.currentProject = "demo-low-water";
  await reachMoment("opening");
  expect(audioBufferCache.has("bell.wav")).toBe(false);
});

test("a long file that has to be decoded as a whole is not for its picture, and its composer learns what helps", async () => {
  // Frames of silence, 26 ms each.
  const frame = new Uint8Array(417);
  frame.set([0xff, 0xfb, 0x90, 0x64]);
  const frames = Array.from({ length: 25_000 }, () => frame);
  // Something else between its frames.
  const file = new Blob([...frames, new Uint8Array(1_000_000), ...frames], { type: "audio/mpeg" });
  project.currentProject = "demo-sounds";
  await reachMoment("opening");
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(file));
  const decoding = vi.spyOn(sharedAudioCtx, "decodeAudioData");
  // Takes away what was reported earlier, so that the last check sees only this survey's problem.
  takeProblems();
  const { look } = await surveySound("tape.mp3", () => true);
  // Twice 25,000 frames of 26 ms make about 1300 seconds, so the frames after the gap have to be
  // counted too.
  expect((await look).duration).toBeGreaterThan(1200);
  expect(decoding).not.toHaveBeenCalled();
  expect(takeProblems()).toEqual([expect.stringContaining("Saved as WAV or MP3")]);
});
