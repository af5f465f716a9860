/*
 * Renders voices offline and compares what is heard, sample by sample, with the wave that their
 * tape was encoded from. `tapeWithout` loads the pieces beforehand, `hear` plays the tape through
 * an `AudioVoice` and lets a test act on it at 5 s, and `furthest` gives the greatest deviation
 * from what an index should hold.
 */
import { expect, test } from "vitest";
import { encodeWAV } from "../../library/recorder/encodeWAV.ts";
import { Tape } from "../buffers/tape.ts";
import { readWavePieces } from "../buffers/wavePieces.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { renderStage } from "../renderForTests.ts";
import type { AudioRequest } from "./audioRequest.ts";
import { AudioVoice } from "./audioVoice.ts";
import { readLive } from "./playAudio.ts";

/**
 * File and rendering share this rate, so at speed 1 an index of one is an index of the other.
 */
const { sampleRate: rate } = sharedAudioCtx;
const SECONDS = 24;
/** One that never comes back to a sample that it has had. */
const wave = Float32Array.from(
  { length: SECONDS * rate },
  (_, index) => 0.5 * Math.sin(index / 40) * Math.sin(index / 90_001 + 1),
);
const file = encodeWAV([wave, wave], rate, 24);

/** A tape whose pieces are all there, but for those that begin at some seconds. */
async function tapeWithout(...missing: readonly number[]): Promise<Tape> {
  const tape = new Tape((await readWavePieces(file))!, new Promise(() => {}));
  // Pieces are awaited one by one, so that a rendering does not have to wait for them.
  for (let second = 0; second < SECONDS; second += 4) if (!missing.includes(second)) await tape.ready(second);
  return tape;
}

/** What is heard of a tape in so many seconds. At 5 s somebody may do something with its voice. */
async function hear(
  tape: Tape,
  request: AudioRequest,
  seconds: number,
  act: (voice: AudioVoice) => unknown = () => {},
): Promise<Float32Array> {
  let voice: AudioVoice;
  const begin = ({ destination }: OfflineAudioContext) => {
    const live = readLive(request, "tape.wav", tape);
    const order = { uid: "tape", element: null, request };
    voice = new AudioVoice({ uid: "tape", order, live, output: destination });
    voice.start();
  };
  // `voice` is read only when the callback runs, after `begin` has set it.
  const [left] = await renderStage(seconds, begin, { 5: () => act(voice) }, rate);
  return left;
}

/** How far apart two sounds are at the worst, a few samples at their ends left out. */
function furthest(
  heard: Float32Array,
  expected: (index: number) => number,
  from = 0,
  to = heard.length,
): number {
  // An expected index beyond the wave gives NaN, which `Math.max` keeps, so that the comparison
  // fails.
  let most = 0;
  for (let index = Math.round(from); index < to; index++)
    most = Math.max(most, Math.abs(heard[index]! - expected(index)));
  return most;
}

test("a tape sounds as its file does, over all seams and from one play to the next", async () => {
  const tape = await tapeWithout();
  const heard = await hear(tape, { in: 1, out: 10, loop: 0 }, 14);
  // A play takes 9 s, from 1 to 10. At 10 s the second one has run for 1 s, which is second 2 of
  // the wave.
  expect(furthest(heard, (index) => wave[rate + (index % (9 * rate))]!)).toBeLessThan(1e-4);
});

test("a tape plays backwards", async () => {
  const heard = await hear(await tapeWithout(), { speed: -1, out: 11 }, 10);
  // Backwards, the first sample heard is the last one before `out`.
  expect(furthest(heard, (index) => wave[11 * rate - 1 - index]!)).toBeLessThan(1e-4);
});

test("nothing clicks as a hand moves the speed of a tape, also from one piece to the next", async () => {
  const move = (voice: AudioVoice, steps = 300) => {
    // Swings between 0.7 and 1.3, and ends at exactly 1 with step 0.
    voice.update({ speed: 1 + 0.3 * Math.sin(steps / 9) });
    if (steps > 0) setTimeout(move, 10, voice, steps - 1);
  };
  const heard = await hear(await tapeWithout(), { speed: 0.7 }, 12, (voice) => move(voice));
  // What bends more than the wave itself has a corner.
  const straightOn = (index: number) => 2 * heard[index - 1]! - heard[index - 2]!;
  expect(furthest(heard, straightOn, 10)).toBeLessThan(0.002);
  // Rounding to a whole sample is off by up to half of one, about 0.006 where the wave is
  // steepest, hence the wider limit.
  expect(furthest(heard, (index) => wave[Math.round(0.7 * index)]!, 0, 5 * rate)).toBeLessThan(0.02);
});

test("a tape goes on from where it paused, and ends with its voice", async () => {
  const act = (voice: AudioVoice) => {
    voice.pause();
    voice.resume();
    // The fade runs from 5 s to 10 s: still heard between 6 and 7, silent from 10.1 on.
    voice.stop(5);
  };
  const heard = await hear(await tapeWithout(), {}, 11, act);
  expect(furthest(heard, (index) => wave[index]!, 0, 5 * rate)).toBeLessThan(1e-4);
  const loudest = (from: number, to: number) =>
    Math.max(...heard.subarray(from * rate, to * rate).map(Math.abs));
  expect(loudest(6, 7)).toBeGreaterThan(0.01);
  expect(loudest(10.1, 11)).toBe(0);
});

test("a piece that does not come leaves silence in its place, and no more", async () => {
  const tape = await tapeWithout(4);
  // The outer function takes the old `pieceAt` before it is replaced; looked up later, it would
  // call itself.
  tape.pieceAt = (
    (pieceAt) => (seconds, isReversed) =>
      seconds >= 4 && seconds < 8 ? null : pieceAt.call(tape, seconds, isReversed)
  )(tape.pieceAt);
  const heard = await hear(tape, {}, 11);
  expect(furthest(heard, () => 0, 4.1 * rate, 7.9 * rate)).toBe(0);
  // The sound is not put off by the gap: second 8 of the tape is still heard at 8 s.
  expect(furthest(heard, (index) => wave[index]!, 8.1 * rate)).toBeLessThan(0.03);
});

test("a tape whose cursor was put elsewhere goes on from there, also when that has still to be read", async () => {
  const tape = await tapeWithout();
  const { pieceAt } = tape;
  const act = (voice: AudioVoice) => {
    voice.pause();
    // `seek` does nothing unless the voice is paused, so it stands between `pause` and `resume`.
    voice.seek(14);
    tape.pieceAt = () => null;
    voice.resume();
    // Without `metAt` the voice has no pace, so its line waits for the first piece instead of
    // skipping ahead: second 14 is heard from about 5.5 s on.
    setTimeout(() => (tape.pieceAt = pieceAt), 500);
  };
  const heard = await hear(tape, {}, 8, act);
  const begun = heard.findIndex((level, index) => index > 5.1 * rate && level !== 0);
  expect(begun / rate).toBeCloseTo(5.5, 0);
  // The first sample is silent as it is faded in.
  expect(furthest(heard, (index) => wave[14 * rate + index - begun + 1]!, begun + 0.02 * rate)).toBeLessThan(
    0.02,
  );
});
