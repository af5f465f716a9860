/*
 * Plays cues through the real audio graph of a browser and judges them by the samples that leave
 * it, by the keys that stay registered and by where a voice stands in its file. Buffers lie in the
 * cache beforehand, so most cues need no network, and the tests about loading put their own
 * answers in place of `fetch`. The audio context, its meter, the cache and the registry of voices
 * are shared by all tests, so a panic after each one ends what it has left sounding.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ofItself } from "../../core/happening.ts";
import { stopSounds, togglePause } from "../../engine/sounds.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";
import { audioBufferCache, forgetAudioFile } from "../buffers/audioFiles.ts";
import { sharedAudioCtx } from "../graph/audioContext.ts";
import { setVelmoraMute } from "../mute.ts";
import { panic } from "../panic.ts";
import type { AudioRequest } from "./audioRequest.ts";
import type { AudioVoice } from "./audioVoice.ts";
import { handleAudioCue } from "./playAudio.ts";
import { activeAudioCues, stopAllAudio } from "./voices.ts";

/**
 * Its window of 4096 samples spans about 85 ms at 48 kHz: what is read now still shows sound that
 * ended a moment ago. An analyser works without being connected any further.
 */
const meter = new AnalyserNode(sharedAudioCtx, { fftSize: 4096 });
sharedAudioCtx.door.connect(meter);

/** What has left the page in the last moment. */
function heard(): Float32Array {
  const samples = new Float32Array(meter.fftSize);
  meter.getFloatTimeDomainData(samples);
  return samples;
}

/** The loudest sample that leaves the page now. */
const level = () => Math.max(...heard().map(Math.abs));

/** The largest step from one sample to the next. */
const steepest = (samples: Float32Array) =>
  Math.max(...samples.slice(1).map((sample, index) => Math.abs(sample - samples[index]!)));

/**
 * Each sample is 0.5, so the peak follows the gain alone, and a jump between neighbours comes from
 * a start, a cut or a fade, not from the file. The name needs its extension, since the handler
 * adds one to `src` before it looks into the cache.
 */
function load(name: string, seconds: number): void {
  const file = new AudioBuffer({ length: seconds * 48_000, sampleRate: 48_000 });
  file.getChannelData(0).fill(0.5);
  audioBufferCache.set(name, file);
}

const keys = () => [...activeAudioCues.keys()];
/**
 * The cast holds only once a voice has begun: until then a mere reserved place, without live
 * values, stands under the key.
 */
const live = (key: string) => (activeAudioCues.get(key) as AudioVoice)._live;
const click = (request: AudioRequest) => byHand(() => handleAudioCue(request));

load("long.wav", 10);
load("short.wav", 0.3);
afterEach(() => panic());

test("a cue's only voice takes the values of each further trigger, or ends with it", async () => {
  await handleAudioCue({ src: "long", amp: 0.4, speed: 0.5 });
  const voice = activeAudioCues.get("long");
  const amp = { type: "funcCall", name: "rand", args: [0.2, 0.8] } as const;
  await handleAudioCue({ src: "long", amp, pan: 0.5 });
  expect(activeAudioCues.get("long")).toBe(voice);
  // What the second trigger leaves out falls back to its default, so speed goes from 0.5 to 1. The
  // call to `rand` gives no number here, so the level becomes 1 and not something from 0.2 to 0.8.
  expect(live("long")).toMatchObject({ amp: 1, speed: 1, pan: 0.5 });

  const toggle = { src: "long", toggle: true, fadeOut: 5 };
  await handleAudioCue(toggle);
  // The key is free at once, though the sound fades for 5 more seconds. That is why the next
  // toggle finds nothing to end and starts a voice.
  expect(keys()).toEqual([]);
  // The one that fades out is no hindrance.
  await handleAudioCue(toggle);
  expect(keys()).toEqual(["long"]);
});

// 0 counts as no limit. With 3, the fourth click finds three voices and ends 3 - 3 + 1 = 1 of
// them. With -1, the surplus exceeds what is there, so each click ends all before it and leaves
// its own.
test.each([
  [0, 5, 5],
  [3, 5, 3],
  [-1, 3, 1],
])("with poly:%s, %s clicks leave %s voices", async (poly, clicks, voices) => {
  for (let count = 0; count < clicks; count++) await click({ src: "long", poly });
  expect(keys()).toHaveLength(voices);
  stopSounds("long");
  expect(keys()).toEqual([]);
});

test("the playhead starts several voices evenly over the file, until the cue is stopped", async () => {
  const begun: string[] = [];
  const listen = (event: Event) => {
    const { uid, state } = (event as CustomEvent<{ uid: string; state: string }>).detail;
    if (state === "play") begun.push(uid);
  };
  addEventListener("velmora:audio", listen);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  await handleAudioCue({ src: "short", poly: 3 });
  // Three voices over 0.3 s are due at 0, 100 and 200 ms: one has begun at 90 ms, two at 110 ms.
  vi.advanceTimersByTime(90);
  expect(begun).toHaveLength(1);
  vi.advanceTimersByTime(20);
  expect(begun).toHaveLength(2);
  stopSounds("short");
  // This passes the 200 ms of the third voice. Its place has left the registry, so it returns
  // before it announces anything.
  vi.advanceTimersByTime(500);
  expect(begun).toHaveLength(2);
  vi.useRealTimers();
  removeEventListener("velmora:audio", listen);
});

test("silence comes half a second after a panic, whatever loads, fades, echoes or is to come", async () => {
  let deliver = (_: Response) => {};
  // The answer is held back until after the panic, so that the cue is still loading when
  // everything stops.
  vi.spyOn(globalThis, "fetch").mockReturnValueOnce(new Promise((resolve) => (deliver = resolve)));
  const reverb = { mix: 1, time: 2 };
  await handleAudioCue({ src: "long", uid: "fading", reverb });
  await handleAudioCue({ src: "short", uid: "several", poly: 4, loop: 0 });
  const loading = handleAudioCue({ src: "loading" });
  expect(keys()).toContain("loading");
  // How loud the two are together is chance: the room is made of noise, and can take the other voice back.
  await expect.poll(level).toBeGreaterThan(0.01);
  // A voice in a long fade has given up its key already, so the panic has to reach more than the
  // registered ones.
  stopSounds("fading", 9);
  panic();
  expect(keys()).toEqual([]);
  deliver(new Response(new ArrayBuffer(0), { status: 404 }));
  await loading;
  await new Promise((resolve) => setTimeout(resolve, 500));
  // The meter looks back some 85 ms at 48 kHz, so silence must have come by about 415 ms.
  expect(level()).toBeLessThan(0.0001);
  expect(keys()).toEqual([]);
  forgetAudioFile("loading.wav");
});

// Three seconds late, the playhead joins the 10 s file at 3 and finds the 2 s file over, so no
// voice is left. A hand hears both from 0.
test.each([
  ["the playhead", ofItself, [3, undefined]],
  ["a hand", byHand, [0, 0]],
])("what %s has started while its file was on its way", async (_name, within, [long, short]) => {
  const now = performance.now();
  for (const [src, seconds, place] of [
    ["late", 10, long],
    ["gone", 2, short],
  ] as const) {
    const file = new AudioBuffer({ length: seconds * 48_000, sampleRate: 48_000 });
    vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response(new ArrayBuffer(1)));
    vi.spyOn(sharedAudioCtx, "decodeAudioData").mockResolvedValueOnce(file);
    const clock = vi.spyOn(performance, "now").mockReturnValue(now);
    const begun = within(() => handleAudioCue({ src }));
    // The call has read the clock already, before its first wait. Moving it now makes the load
    // seem to take 3 s.
    clock.mockReturnValue(now + 3000);
    await begun;
    const heard = (activeAudioCues.get(src) as AudioVoice | undefined)?.place?.seconds;
    expect(heard === undefined ? undefined : Math.floor(heard)).toBe(place);
    vi.restoreAllMocks();
    forgetAudioFile(`${src}.wav`);
  }
});

test("a stop hastens what fades out already, and never the voice that has taken its key", async () => {
  await handleAudioCue({ src: "long" });
  await expect.poll(level).toBeGreaterThan(0.3);
  stopSounds("long", 30);
  // It takes the key but is silent, so the meter hears only the one that fades.
  await handleAudioCue({ src: "long", amp: 0 });
  expect(level()).toBeGreaterThan(0.1);
  stopSounds("long", 0.1);
  await expect.poll(level).toBeLessThan(0.0001);

  await handleAudioCue({ src: "long" });
  await expect.poll(level).toBeGreaterThan(0.3);
  stopSounds("long", 30);
  stopAllAudio("short.wav", 0.1);
  // Longer than the fade of 0.1 s and the meter's window together: had the stop for the other file
  // hit this voice, it would show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(level()).toBeGreaterThan(0.1);
  stopAllAudio("long.wav", 0.1);
  await expect.poll(level).toBeLessThan(0.0001);
});

test("a muted page goes on from where it stood; what was stopped meanwhile stays silent", async () => {
  await handleAudioCue({ src: "long" });
  await expect.poll(level).toBeGreaterThan(0.3);
  setVelmoraMute(true);
  await expect.poll(() => sharedAudioCtx.state).toBe("suspended");
  const place = () => (activeAudioCues.get("long") as AudioVoice).place?.seconds;
  const before = place();
  await handleAudioCue({ src: "long", uid: "meanwhile" });
  await handleAudioCue({ src: "long", uid: "over" });
  stopSounds("over", 9);
  await new Promise((resolve) => setTimeout(resolve, 100));
  // The clock of a suspended context stands still, so the place is exactly the same and not just
  // close.
  expect(place()).toBe(before);
  setVelmoraMute(false);
  await expect.poll(() => sharedAudioCtx.state).toBe("running");
  expect(keys()).toEqual(["long", "meanwhile"]);
  await expect.poll(place).toBeGreaterThan(before!);
});

test("neither a mute nor its end clicks", async () => {
  await handleAudioCue({ src: "long" });
  await expect.poll(level).toBeGreaterThan(0.3);
  await new Promise((resolve) => setTimeout(resolve, 100));
  setVelmoraMute(true);
  await expect.poll(() => sharedAudioCtx.state).toBe("suspended");
  expect(heard().at(-1)).toBe(0);
  const silentAt = sharedAudioCtx.currentTime;
  setVelmoraMute(false);
  await expect.poll(() => sharedAudioCtx.currentTime).toBeGreaterThan(silentAt + 0.02);
  // The clock stood still in between, so the window can hold both the fall and the rise. An abrupt
  // cut at full level would be a step of 0.5; below 0.01, that way takes more than 50 samples.
  expect(steepest(heard())).toBeLessThan(0.01);
  await expect.poll(level).toBeGreaterThan(0.3);
});

test("a paused voice can be stopped, and its key is free", async () => {
  await handleAudioCue({ src: "long" });
  togglePause("long");
  await expect.poll(level).toBeLessThan(0.0001);
  stopSounds("long");
  expect(keys()).toEqual([]);
});

test.each([false, true])(
  "a voice that a hand has paused sounds when its cue fires (toggle:%s)",
  async (toggle) => {
    const request = { src: "long", toggle };
    await handleAudioCue(request);
    await expect.poll(level).toBeGreaterThan(0.3);
    togglePause("long");
    await expect.poll(level).toBeLessThan(0.0001);
    // The pause is looked at before `toggle`, so even a toggling cue replaces the paused voice
    // with one from the beginning instead of just ending it.
    await handleAudioCue(request);
    await expect.poll(level).toBeGreaterThan(0.3);
    expect((activeAudioCues.get("long") as AudioVoice).place!.seconds).toBeLessThan(1);
  },
);
