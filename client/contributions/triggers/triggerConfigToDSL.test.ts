import { expect, test } from "vitest";
import { cueParameter } from "../../parser/cueParameter.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import type { TriggerConfig } from "./triggerConfig.ts";
import { type TriggerItem, triggerConfigToDSL } from "./triggerConfigToDSL.ts";

const id = "aud_1";
const write = (trigger: TriggerConfig, more: Partial<TriggerItem> = {}) =>
  triggerConfigToDSL({ id, trigger, ...more });
const bell = { type: "audio", source: { path: "audio/bell.wav" } } as const;

test.each<[string, TriggerConfig, string, Partial<TriggerItem>?]>([
  [
    "a single file",
    { ...bell, label: "Bell", playback: { gain: 0.8, fadeOut: 2, toggle: true, loop: 1, poly: 1 } },
    'audio(src:"audio/bell.wav", amp:0.8, fadeOut:2, toggle:true, audioObjectType:"audio", audioObjectLabel:Bell, uid:trigger-aud_1)',
  ],
  [
    "a varied file for some",
    {
      ...bell,
      label: "Bell",
      playback: {
        pan: 0.2,
        panRandom: 0.3,
        pitchMode: "range",
        pitchMin: 0.8,
        pitchMax: 1.25,
        bidirectional: true,
        loop: 0,
        poly: 4,
      },
    },
    'audio(src:"audio/bell.wav", pan:rand(-0.1, 0.5), speed:birand(0.8, 1.25), bidirectional:true, loop:0, poly:4, waveform:none, audioObjectType:"audio", audioObjectLabel:Bell, playback:[alice, "Stage Left"], uid:trigger-aud_1)',
    { playbackClients: ["alice", "Stage Left"], waveform: { displayMode: "handle" } },
  ],
  [
    "a pool backwards",
    {
      type: "audioPool",
      source: { path: "audio/rain/drop1.wav" },
      playback: {
        order: "sequential",
        gain: 0.5,
        reverse: true,
        reverb: { mix: 0.3, time: 2.5, damp: 3000 },
        pitchMode: "pattern",
        pitchPattern: "Pxrand",
        pitchValues: [0.5, 1, 2],
      },
    },
    'audioPool(path:"audio/rain", mode:sequential, amp:0.5, speed:Pxrand(-0.5, -1, -2, inf), reverse:true, poly:1, reverb:{mix:0.3, time:2.5, damp:3000}, audioObjectType:"audioPool", uid:trigger-aud_1)',
  ],
  [
    "a pool of the files beside one at the top",
    { type: "audioPool", source: { path: "drop1.wav" }, playback: { poly: 3 } },
    'audioPool(path:".", mode:shuffle, poly:3, audioObjectType:"audioPool", uid:trigger-aud_1)',
  ],
  [
    "an impulse in its region",
    {
      type: "audioImpulse",
      source: { path: "sfx/rain" },
      impulse: { rate: 12, jitter: 0.4, panRandom: 0.5, poly: 1, lifespanMode: "gate" },
    },
    'audioImpulse(path:"sfx/rain", rate:12, jitter:0.4, pan:rand(-0.5, 0.5), poly:1, lifetime:region, audioObjectType:"audioImpulse", uid:trigger-impulse-aud_1)',
  ],
  [
    "an impulse for five seconds, with speeds and a bus of its own",
    {
      type: "audioImpulse",
      source: { path: "rain" },
      playback: { outputBus: "fx", pitchMode: "range" },
      impulse: { lifespanMode: "fixed", lifespan: 5 },
    },
    'audioImpulse(path:rain, rate:30, speed:rand(0.8, 1.2), lifetime:5, outputBus:fx, audioObjectType:"audioImpulse", uid:trigger-impulse-aud_1)',
  ],
  [
    "a melody",
    {
      type: "synth",
      source: null,
      synth: {
        wave: "triangle",
        freq: { type: "pattern", name: "Pseq", values: ["A4", "Prand(C5, E5)", "G4"] },
        dur: { type: "pattern", name: "Pseq", values: ["0.5", "0.25"] },
        env: { a: 0.02, d: 0, s: 1, r: 0.1 },
        envPerStep: true,
      },
    },
    'synth(wave:triangle, freq:Pseq(A4, Prand(C5, E5), G4), amp:0.08, dur:Pseq(0.5, 0.25, inf), envPerStep:true, waveform:none, audioObjectType:"synth", uid:trigger-synth-aud_1)',
    { waveform: { displayMode: "hidden" } },
  ],
  [
    "a chord",
    {
      type: "synth",
      synth: {
        freq: ["440", "550"],
        amp: 0.3,
        env: { a: 0.5, d: 0, s: 1, r: 2 },
        filter: { type: "lowpass", freq: 800, q: Math.SQRT1_2 },
      },
    },
    'synth(wave:sine, freq:[440, 550], amp:0.3, env:{a:0.5, d:0, s:1, r:2}, filter:{type:lowpass, freq:800, q:0.707}, audioObjectType:"synth", uid:trigger-synth-aud_1)',
  ],
  [
    "a file backwards, with what an old file leaves empty",
    JSON.parse(
      '{"type":"audio","source":{"path":"bell"},"impulse":null,"playback":{"reverse":true,"gain":null,"pitchMin":null,"loop":null}}',
    ),
    'audio(src:bell, speed:-1, reverse:true, audioObjectType:"audio", uid:trigger-aud_1)',
  ],
  ["a sound without a file", { type: "audio", source: { path: "" } }, ""],
])("writes %s", (_, trigger, written, more) => {
  expect(write(trigger, more)).toBe(written);
  if (written) expect(parseCueToAST(written)).toMatchObject({ type: expect.stringContaining("cue") });
});

test.each(["xylo", "stop", "8bit", '12" vinyl', "jörg", "a, b)"])(
  "the cue language reads back %s",
  (name) => {
    const text = write({ ...bell, source: { path: name }, label: name }, { playbackClients: [name] });
    const cue = parseCueToAST(text)!;
    expect([cueParameter(cue, "src"), cueParameter(cue, "audioObjectLabel")]).toEqual([name, name]);
    expect(cueParameter(cue, "playback")).toEqual([name]);
    expect(cueParameter(cue, "uid")).toBe("trigger-aud_1");
  },
);
