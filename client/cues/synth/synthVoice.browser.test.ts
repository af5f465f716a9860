/*
 * Plays synth cues from their text into an offline render and checks the samples that come out.
 * Each render builds one voice, starts it, and lets timed acts update, stop or hush it on the way.
 * Most checks then take pitch, level or sharpness of turns from the left channel; the last one
 * listens to the voice's events instead. Windows leave out the moments in which a sound is still
 * changing.
 */
import { expect, test } from "vitest";
import { set } from "../../control/paramBus.ts";
import { type Acts, RATE, renderStage } from "../../sound/renderForTests.ts";
import { readSynth } from "./readForTests.ts";
import { onSynth, SynthVoice } from "./synthVoice.ts";

type Hand = Readonly<Record<number, (voice: SynthVoice) => unknown>>;

async function render(text: string, seconds = 1, hand: Hand = {}): Promise<Float32Array> {
  let voice: SynthVoice;
  // `voice` is read only when an act runs, because `begin` assigns it later than this line.
  const acts: Acts = Object.fromEntries(Object.entries(hand).map(([at, act]) => [at, () => act(voice)]));
  const begin = ({ destination: output }: OfflineAudioContext) => {
    voice = new SynthVoice({ uid: "a", cueUid: "a", element: null, params: readSynth(text), output });
    voice.start();
  };
  const [left] = await renderStage(seconds, begin, acts);
  return left;
}

/** Times that a sound rises through 0 in a second, between two moments. */
function hertz(samples: Float32Array, from: number, to: number): number {
  const places: number[] = [];
  for (let index = Math.round(from * RATE); index < to * RATE; index++)
    if (samples[index - 1]! < 0 && samples[index]! >= 0) places.push(index);
  // Between n rises lie n - 1 whole periods, so the span runs from first to last rise, not over
  // the window. Fewer than two rises give NaN, which fails the comparison.
  return ((places.length - 1) * RATE) / (places.at(-1)! - places[0]!);
}

/** The loudest sample between two moments. */
function peak(samples: Float32Array, from: number, to: number): number {
  return samples.subarray(from * RATE, to * RATE).reduce((most, one) => Math.max(most, Math.abs(one)), 0);
}

/** How far the sound turns from its way at most from one sample to the next. A click turns far. */
function sharpestTurn(samples: Float32Array): number {
  let most = 0;
  // A straight slope counts as nothing: 0, 0.1, 0.2 gives 0, while 0, 0, 0.1 gives 0.1.
  for (let index = 2; index < samples.length; index++)
    most = Math.max(most, Math.abs(samples[index]! - 2 * samples[index - 1]! + samples[index - 2]!));
  return most;
}

test.each([
  ["", 440, 0.08],
  ["freq:~A4+50, amp:0.2", 452.9, 0.2],
  ["freq:m60.5, amp:0.9", 269.3, 0.25],
  ["freq:5", 20, 0.08],
  ["freq:[220], wave:saw", 220, 0.08],
  ["freq:Pseq(330, 550, inf), dur:0.6", 330, 0.08],
  ["wave:unheard, env:{s:0.5, d:0.1}", 440, 0.04],
])("synth(%s) sounds at %d Hz, at level %d", async (text, pitch, level) => {
  const samples = await render(text, 0.6);
  expect(hertz(samples, 0.2, 0.5)).toBeCloseTo(pitch, 0);
  // Precision 0 allows a difference below 0.5. Dividing by the level makes that relative; compared
  // directly, silence would pass for 0.08.
  expect(peak(samples, 0.2, 0.5) / level).toBeCloseTo(1, 0);
});

const far: Hand = {
  0.3: (voice) => voice.update(readSynth("freq:660, amp:0.2, wave:sine, retrigger:1"), null),
  0.6: (voice) => voice.stop(0.02),
};
test.each<[string, Hand]>([
  ["freq:300, env:{a:0, d:0, s:0.4, r:0}", { 0.5: (voice) => voice.stop() }],
  ["freq:300, dur:0.42, rel:0.01", {}],
  ["freq:300, pan:0", far],
  ["freq:[300,400,500]", { 0.4: (voice) => voice.update(readSynth("freq:[310,450]"), null) }],
  ["freq:[300,400]", { 0.4: (voice) => voice.update(readSynth("freq:[310,450,200,250]"), null) }],
  ["freq:Pseq(300, [200,300,500], 400, r, 200, inf), dur:0.11", { 0.73: (voice) => voice.hush(0.05) }],
  ["freq:Pseq(300,500,inf), dur:0.09, envPerStep:1, env:{a:0, r:0}, amp:0.2", {}],
  ["freq:300, amp:Pseq(0.05,0.2,inf), dur:0.07, interp:step", far],
  ["freq:300, filter:{freq:Pseq(300,3000,inf), q:3}, dur:0.1, delay:{time:0.1}, reverb:1", far],
])("synth(%s) never clicks", async (text, hand) => {
  const samples = await render(text, 1, hand);
  // Silence has no clicks either, so the voice must be heard first.
  expect(peak(samples, 0, 1)).toBeGreaterThan(0.02);
  expect(sharpestTurn(samples)).toBeLessThan(0.004);
});

test("steps come on time while timers come late, and a voice that has ended draws no more", async () => {
  const samples = await render("freq:Pseq(200,800,inf), dur:0.125, envPerStep:1, env:{a:0.01, r:0.01}", 1, {
    0.8: (voice) => voice.stop(0.01),
  });
  for (const [step, pitch] of [200, 800, 200, 800, 200, 800].entries()) {
    // Step 1 begins at 0.13 and is measured from 0.16 to 0.24, clear of its attack and of the next
    // step at 0.255.
    const begin = 0.005 + step * 0.125;
    expect(hertz(samples, begin + 0.03, begin + 0.11)).toBeCloseTo(pitch, -1);
    // With an envelope per step the level is near 0 at each boundary; a step off its time would
    // sound here.
    expect(peak(samples, begin - 0.0005, begin + 0.0005)).toBeLessThan(0.01);
  }
  expect(peak(samples, 0.82, 1)).toBe(0);
});

test("signals move pitch and level, beyond what the cue itself can begin with", async () => {
  // The bus outlives a render, so its value is set before the voice first reads it.
  set("hand.t", 0);
  const samples = await render("freq:follow(hand.t,300,600), amp:follow(hand.t,0.1,0.4)", 1, {
    0.5: () => set("hand.t", 1),
  });
  expect(hertz(samples, 0.2, 0.5)).toBeCloseTo(300, 0);
  expect(hertz(samples, 0.7, 1)).toBeCloseTo(600, 0);
  expect([peak(samples, 0.2, 0.5), peak(samples, 0.8, 1)].map((one) => one.toFixed(2))).toEqual([
    "0.10",
    "0.40",
  ]);
});

test("a pattern in which nothing can be heard ends its voice", async () => {
  const states: string[] = [];
  // Listens before the render, since an empty pattern stops its voice within `start`, which then
  // tells no "start".
  const forget = onSynth((_, { state }) => states.push(state));
  await render("pattern:Pseq(synth(freq:Pseq(300, 400, 0)))", 0.2);
  forget();
  expect(states).toEqual(["stop"]);
});
