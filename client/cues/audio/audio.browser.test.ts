/*
 * Checks in a browser how audio cues sound, are drawn and share voices. Shapes are opened as a
 * score and the playhead is moved over them; the outcome is read from the map of voices, the
 * signal at the master output and the drawn polylines. Buffers put into the cache by hand supply
 * the sound, so they have to be there before the score is opened.
 */
import { expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openScore, play } from "../../engine/scoreForTests.ts";
import { audioBufferCache, forgetAudioFile } from "../../sound/buffers/audioFiles.ts";
import { sharedAudioCtx } from "../../sound/graph/audioContext.ts";
import { masterOutput } from "../../sound/graph/buses.ts";
import { activeAudioCues } from "../../sound/voices/voices.ts";
import "../../sound/soundCues.ts";
import { takeProblems } from "../../score/problems.ts";
import { cueState } from "../../state/cueState.ts";
import { identity } from "../../state/identity.ts";
import "./audio.ts";
import { noteSharedVoices } from "./sharedVoices.ts";

/** The loudest sample that leaves the bus now. */
function level(): number {
  const samples = new Float32Array(2048);
  meter.getFloatTimeDomainData(samples);
  return Math.max(...samples.map(Math.abs));
}

const meter = new AnalyserNode(sharedAudioCtx);
masterOutput.connect(meter);

test("a file sounds as the playhead meets its cue, and fades as it leaves it", async () => {
  const tone = new AudioBuffer({ length: 96_000, sampleRate: 48_000 });
  tone.getChannelData(0).fill(0.5);
  audioBufferCache.set("tone.wav", tone);
  await openScore(`<rect x="100" width="50" height="20" data-velmora="audio(src:tone, fadeOut:0.1)"/>`);
  expect(level()).toBe(0);
  play(120);
  expect([...activeAudioCues.keys()]).toEqual(["tone"]);
  await expect.poll(level).toBeCloseTo(0.5);
  // The voice leaves the map at once while its fade still sounds, so only the level has to be
  // polled.
  play(160);
  expect(activeAudioCues.size).toBe(0);
  await expect.poll(level).toBe(0);
});

test("a file that is written again is heard and drawn anew", async () => {
  // Ones up to end, then silence: step(96_000) is loud to its last sample and step(100) is almost
  // wholly silent, so their outlines end at different heights.
  const step = (end: number) => {
    const sound = new AudioBuffer({ length: 96_000, sampleRate: 48_000 });
    sound.getChannelData(0).fill(1, 0, end);
    return sound;
  };
  audioBufferCache.set("take.wav", step(96_000));
  const svg = await openScore(`<rect width="200" height="90" data-velmora="audio(src:take)"/>`);
  await runFrame(performance.now());
  const lastPoint = () => svg.querySelector("polyline")?.getAttribute("points")?.split(",").at(-1);
  const before = lastPoint();
  const again = step(100);
  vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(new ArrayBuffer(0)));
  vi.spyOn(sharedAudioCtx, "decodeAudioData").mockResolvedValueOnce(again);
  // Forgetting sets off the new read, so both answers must be in place before it: an empty body
  // from fetch, and the buffer that decoding it yields.
  forgetAudioFile("take.wav");
  await expect.poll(lastPoint).not.toBe(before);
  expect(audioBufferCache.get("take.wav")).toBe(again);
});

test.each([
  ["audio(src:tone)", "audio(src:tone, speed:2)", 1],
  ["audio(src:tone)", "audio(src:tone, uid:second)", 0],
  ["audio(src:tone)", "audio(src:other)", 0],
  ["audioImpulse(path:rain)", "audioImpulse(path:rain, rate:90)", 1],
  ["audioImpulse(path:rain)", "audioImpulse(path:rain, uid:second)", 0],
  ["audio(src:tone, playback:ana)", "audio(src:tone, playback:ben)", 0],
])("a score says whether %s and %s, which overlap, share a voice", async (one, other, notices) => {
  Object.assign(identity, { localClientName: "ana", savedClientNames: ["ana", "ben"] });
  const shape = (x: number, cue: string) => `<rect x="${x}" width="100" height="20" data-velmora="${cue}"/>`;
  const told = async (...shapes: string[]) => {
    await openScore(shapes.join(""));
    // Opening may have noted shared voices already; taking those leaves only what the next call
    // notes.
    takeProblems();
    noteSharedVoices(cueState.cues);
    return takeProblems();
  };
  // The shapes span 100 to 200 and 150 to 250, and 150 < 200 is an overlap, whichever is written
  // first. Below, the second starts at 200, just where the first ends, and that is none.
  expect(await told(shape(150, other), shape(100, one))).toHaveLength(notices);
  expect(await told(shape(100, one), shape(200, other))).toEqual([]);
});
