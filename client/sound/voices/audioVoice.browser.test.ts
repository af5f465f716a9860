/*
 * Renders single voices offline and compares the samples with what the request should give. Each
 * test builds a file of known levels, lets `render` play it on a stage of its own, perhaps with an
 * act at 0.5 s, and reads the level at a few moments. Since the stage carries the faked timers
 * along, acts and delayed calls fall at the same place in each run.
 */
import { expect, test } from "vitest";
import { RATE, renderStage } from "../renderForTests.ts";
import type { AudioRequest } from "./audioRequest.ts";
import { AudioVoice } from "./audioVoice.ts";
import { readLive } from "./playAudio.ts";

/** What a voice plays of a file. At 0.5 s somebody may do something with it. */
function render(
  request: AudioRequest,
  file: AudioBuffer,
  atHalf: (voice: AudioVoice) => void = () => {},
  seconds = 1,
): Promise<readonly [left: Float32Array, right: Float32Array]> {
  // Set by `begin`, which renderStage calls before the rendering starts, so the act finds it
  // there.
  let voice: AudioVoice;
  const begin = ({ destination }: OfflineAudioContext) => {
    voice = new AudioVoice({
      uid: "voice",
      order: { uid: "voice", element: null, request },
      live: readLive(request, "file.wav", file),
      output: destination,
    });
    voice.start();
  };
  // A rendering shorter than half a second never comes to the act.
  return renderStage(seconds, begin, { 0.5: () => atHalf(voice) });
}

/** A second of this level, or one that rises from 0 to 1. */
function fileOf(level: number | "rising", seconds = 1): AudioBuffer {
  const file = new AudioBuffer({ length: seconds * RATE, sampleRate: RATE });
  file.getChannelData(0).forEach((_, index, samples) => {
    // In a rising file of one second the level is the place being read: 0.25 means a quarter of a
    // second into it.
    samples[index] = level === "rising" ? index / samples.length : level;
  });
  return file;
}

const at = (samples: Float32Array, ...seconds: number[]) =>
  seconds.map((time) => Number(samples[Math.round(time * RATE)]!.toFixed(3)));

/** From the first sample on, every quarter of a second. */
const quarters = (samples: Float32Array) => at(samples, 0, 0.25, 0.5, 0.75);

// With `in: 0.1, out: 0.3, loop: 3` each pass takes 0.2 s: at 0.25 s the second one has read up to
// 0.15, at 0.5 s the third up to 0.2, and at 0.75 s all are over.
test.each<[string, AudioRequest, number[]]>([
  ["as it is", {}, [0, 0.25, 0.5, 0.75]],
  ["its level", { amp: 0.5 }, [0, 0.125, 0.25, 0.375]],
  ["backwards", { speed: -1 }, [1, 0.75, 0.5, 0.25]],
  ["twice as fast", { speed: 2 }, [0, 0.5, 0, 0]],
  ["a part of it", { in: 0.5, out: 0.75 }, [0.5, 0, 0, 0]],
  ["the same part backwards", { in: 0.5, out: 0.75, speed: -1 }, [0.75, 0, 0, 0]],
  ["a length wins over an end", { in: 0.25, out: 0.3, seg: 0.5 }, [0.25, 0.5, 0, 0]],
  ["an end beyond the file", { in: 0.5, out: 9 }, [0.5, 0.75, 0, 0]],
  ["a beginning beyond the file", { in: 9 }, [0.99, 0, 0, 0]],
  ["a loop without a gap", { in: 0.1, out: 0.3, loop: 3 }, [0.1, 0.15, 0.2, 0]],
])("plays %s", async (_, request, levels) => {
  const [left] = await render(request, fileOf("rising"));
  expect(quarters(left)).toEqual(levels);
});

// Fades are exponential and start from 0.0001, so halfway to 1 the level is 0.01, and halfway to
// 0.01 it is 0.001. A `seg` makes each play a grain with its own fade; plain loops share one.
test.each<[string, AudioRequest, number[]]>([
  ["in", { fadeIn: 0.5 }, [0, 0.01, 1, 1]],
  ["in, as a share of the time that it takes", { fadeIn: "100%", speed: 2 }, [0, 0.01, 0, 0]],
  ["out", { fadeOut: "50%" }, [1, 1, 1, 0.01]],
  ["as softly to a low level", { fadeIn: 0.5, amp: 0.01 }, [0, 0.001, 0.01, 0.01]],
  ["once over all loops", { fadeIn: 0.25, out: 0.5, loop: 2 }, [0, 1, 1, 1]],
  ["with every grain", { fadeIn: 0.25, seg: 0.5, loop: 2 }, [0, 1, 0, 1]],
])("fades %s", async (_, request, levels) => {
  const [left] = await render(request, fileOf(1));
  expect(quarters(left)).toEqual(levels);
});

test.each([2, 3, 4, 5, 6, 8])("of %s channels each is heard", async (numberOfChannels) => {
  for (let channel = 0; channel < numberOfChannels; channel++) {
    const file = new AudioBuffer({ length: RATE / 10, numberOfChannels, sampleRate: RATE });
    // Only this channel holds anything, so what is heard can come from no other.
    file.getChannelData(channel).fill(1);
    const sides = (await render({}, file, undefined, 0.1)).map((side) => at(side, 0.05)[0]!);
    // Leaves room for channels that are mixed down more quietly, such as those of a file of four,
    // which come in at half their level.
    expect(Math.max(...sides)).toBeGreaterThan(0.4);
  }
});

test("a voice has its place between left and right, and its echoes beside the dry sound", async () => {
  const sides = async (request: AudioRequest) =>
    (await render(request, fileOf(1))).map((side) => at(side, 0.1)[0]);
  expect(await sides({ pan: -1 })).toEqual([1, 0]);
  // Equal power: 0.5 lies at three quarters of the way from left to right, where cosine and sine
  // of 67.5 degrees give 0.383 and 0.924.
  expect(await sides({ pan: 0.5 })).toEqual([0.383, 0.924]);
  expect(await sides({})).toEqual([1, 1]);
  const delay = { time: 0.25, fb: 0.5, mix: 0.4 };
  const [left] = await render({ delay, out: 0.1 }, fileOf(1));
  // The sound lasts 0.1 s, so its echoes stand alone: the first from 0.25 s at the mix of 0.4, the
  // next from 0.5 s at half of that.
  expect(at(left, 0.05, 0.2, 0.3, 0.55)).toEqual([1, 0, 0.4, 0.2]);
});

// At once at double speed, the voice would have read up to 0.7 and 0.9; the 0.67 and 0.87 below
// come from the glide.
test.each<[string, (voice: AudioVoice) => unknown, number[]]>([
  ["stops over a fade", (voice) => voice.stop(0.2), [0.5, 0.01, 0]],
  ["stops without a click", (voice) => voice.stop(0), [0.5, 0, 0]],
  ["plays on from where it paused", (voice) => voice.pause() && voice.resume(), [0.5, 0.6, 0.7]],
  ["falls silent in a pause", (voice) => voice.pause(), [0.5, 0, 0]],
  ["glides to another level", (voice) => voice.update({ amp: 0.5 }), [0.5, 0.3, 0.35]],
  ["glides to another speed", (voice) => voice.update({ speed: 2 }), [0.5, 0.67, 0.87]],
  ["turns round with its next play only", (voice) => voice.update({ speed: -1 }), [0.5, 0.6, 0.7]],
])("a voice %s", async (_, act, levels) => {
  const [left] = await render({}, fileOf("rising"), act);
  // The first moment lies just before the act and shows the voice still untouched.
  expect(at(left, 0.4999, 0.6, 0.7).map((level) => Number(level.toFixed(2)))).toEqual(levels);
});

test("a change of speed takes the fade to where the play now ends, and leaves the one under way alone", async () => {
  const faster = (voice: AudioVoice) => voice.update({ speed: 2 });
  // At 0.5 s a quarter of the file is read. The other 0.75 s take a little over 0.375 s at the new
  // speed, so the play ends near 0.89 s instead of 2 s, and its fade begins only after 0.6 s.
  const [late] = await render({ fadeOut: 0.25, speed: 0.5 }, fileOf(1), faster);
  expect(at(late, 0.6, 0.8)).toEqual([1, 0.003]);
  // The fade in keeps its end at 0.7 s, although the play now ends sooner.
  const [rising] = await render({ fadeIn: 0.7, fadeOut: 0.1, speed: 0.5 }, fileOf(1), faster);
  expect(at(rising, 0.5, 0.6, 0.7)).toEqual([0.072, 0.268, 1]);
});

test("a paused voice goes on from where its cursor was put, within the part that it plays", async () => {
  const from = async (request: AudioRequest, seconds: number) => {
    const seek = (voice: AudioVoice) => {
      voice.pause();
      voice.seek(seconds);
      // A place outside the part is brought to its nearer end: 0 becomes 0.1.
      expect(voice.place?.seconds).toBeCloseTo(Math.min(0.9, Math.max(0.1, seconds)));
      voice.resume();
    };
    const [left] = await render({ in: 0.1, out: 0.9, ...request }, fileOf("rising"), seek);
    // Read 0.05 s after the voice goes on, hence 0.05 further than the cursor, or less when it
    // plays backwards.
    return at(left, 0.55)[0];
  };
  expect(await from({}, 0.3)).toBeCloseTo(0.35);
  expect(await from({}, 0)).toBeCloseTo(0.15);
  expect(await from({ speed: -1 }, 0.8)).toBeCloseTo(0.75);
});

test.each<[string, (voice: AudioVoice) => unknown]>([
  ["pauses and goes on", (voice) => voice.pause() && setTimeout(() => voice.resume(), 50)],
  ["stops", (voice) => voice.stop(0)],
])("nothing clicks as a voice %s", async (_, act) => {
  const [left] = await render({}, fileOf(0.5), act);
  // The part starts at the second sample, so `left[index]` is the one before `level`. The file's
  // own start and end stay out of it; a hard cut would show as a step of 0.5.
  const steps = left.subarray(1, 0.9 * RATE).map((level, index) => Math.abs(level - left[index]!));
  expect(Math.max(...steps)).toBeLessThan(0.02);
  expect(at(left, 0.53)).toEqual([0]);
});
