import type { CueKinds } from "./cueKind.ts";
import { EVERY, FILE_SOUND, FOLDER_SOUND, FREQUENCY, RESONANCE, SOUND, startedBy } from "./families.ts";
import { quiet } from "./parameter.ts";
import {
  COLOUR,
  COUNT,
  DRAWN,
  NAME,
  ONLY_ONE,
  OSC_ADDRESS,
  PIXELS,
  SECONDS,
  SHAPE,
  SHARE,
  STEPS,
  SWITCH,
  TRUE_OR_FALSE,
} from "./usualValues.ts";

const LIFETIME = { ...SECONDS, words: ["region", "process"] } as const;
/** `'10%'` is a share of the length. */
const FADE = { number: { unit: "s", from: 0 }, text: "any", forms: DRAWN } as const;

/** Sounds, and what beats time. */
export const SOUNDING_KINDS = {
  cueAudio: {
    words: ["audio"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    needs: ["src"],
    parameters: {
      ...FILE_SOUND,
      src: { text: "sound file" },
      fadeIn: FADE,
      fadeOut: FADE,
      fade: FADE,
      in: { ...SECONDS, forms: STEPS },
      out: SECONDS,
      /** Plays only so much of the file at a time. */
      seg: { ...SECONDS, forms: STEPS },
      toggle: TRUE_OR_FALSE,
    },
  },
  cueAudioPool: {
    words: ["audioPool"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    needs: ["path"],
    parameters: {
      ...FOLDER_SOUND,
      ...quiet({
        /** `path:` is that of a file. */
        singleFile: SWITCH,
        /** `overlap:true` is `poly:99`. */
        overlap: SWITCH,
        /** Of what a stop ends. */
        fadeOut: { ...SECONDS, otherNames: ["fadeout"] },
        osc: SWITCH,
        oscaddr: OSC_ADDRESS,
      }),
    },
  },
  cueAudioImpulse: {
    words: ["audioImpulse"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    needs: ["path"],
    parameters: {
      ...FOLDER_SOUND,
      rate: COUNT,
      jitter: COUNT,
      lifetime: LIFETIME,
      fadeOut: { ...SECONDS, otherNames: ["fadeout"] },
      release: { ...SECONDS, otherNames: ["rel"] },
    },
  },
  cueSynth: {
    words: ["synth"],
    reserves: "always",
    sounds: true,
    meets: "region",
    media: true,
    follows: ["freq", "amp", "pan", "cutoff", "filterFreq", "q", "resonance"],
    parameters: {
      ...SOUND,
      freq: { number: { unit: "Hz", from: 1, to: 20_000 }, text: "pitch", forms: STEPS },
      wave: {
        words: ["sine", "triangle", "square", "saw", "white", "pink", "brown"],
        otherWords: ["sawtooth", "noise"],
        anyCase: true,
      },
      amp: { number: { from: 0, to: 0.25 }, forms: ["pattern", "random"] },
      dur: { ...SECONDS, forms: ["pattern", "random"] },
      stopAfter: { ...SECONDS, forms: DRAWN, otherNames: ["stop", "lifeDur"] },
      env: {
        fields: {
          a: { ...SECONDS, otherNames: ["attack"] },
          d: { ...SECONDS, otherNames: ["decay"] },
          s: { ...SHARE, otherNames: ["sustain"] },
          r: { ...SECONDS, otherNames: ["release"] },
        },
      },
      envPerStep: { ...SWITCH, otherNames: ["articulate"] },
      glide: { number: { unit: "s", from: 0, to: 10 }, forms: DRAWN },
      filter: {
        fields: {
          ...SOUND.filter.fields,
          freq: { ...SOUND.filter.fields.freq, forms: STEPS },
          q: { ...RESONANCE, forms: STEPS },
        },
      },
      cutoff: { ...FREQUENCY, text: "signal", otherNames: ["filterFreq"] },
      rel: { ...SECONDS, forms: DRAWN, otherNames: ["release", "fadeOut", "fadeout"] },
      lifetime: { ...LIFETIME, anyCase: true, otherNames: ["life"] },
      ...quiet({
        q: { ...RESONANCE, text: "signal", otherNames: ["resonance"] },
        fadeIn: { ...SECONDS, forms: DRAWN, otherNames: ["fadein"] },
        interp: { words: ["step"], otherWords: ["smooth"], anyCase: true },
        retrigger: SWITCH,
        toggle: SWITCH,
        poly: COUNT,
        /** Whole notes, each with parameters of its own: `Pseq(synth(freq:440), synth(freq:220))`. */
        pattern: { forms: ["pattern"] },
        osc: SWITCH,
        oscaddr: OSC_ADDRESS,
      }),
    },
  },
  cueAudioStop: { words: [], form: "none", parameters: {} },
  cueMetronome: {
    words: ["metro", "metronome"],
    isForAll: true,
    parameters: {
      ...EVERY,
      trig: startedBy("auto"),
      bpm: { number: { from: 0, to: 6000 } },
      beats: { number: { from: 1 } },
      audio: SWITCH,
      visual: { words: ["circle", "square", "diamond", "hex", "triangle", "self"], anyCase: true },
      showcount: SWITCH,
      size: PIXELS,
      colour: { ...COLOUR, otherNames: ["color"] },
      position: { words: ["scrolling"], otherWords: ["fixed"], anyCase: true },
      target: SHAPE,
      hideTrigger: { ...ONLY_ONE, otherNames: ["hideTarget"] },
      hold: SECONDS,
      osc: SWITCH,
    },
  },
  cueAdc: {
    words: ["adc"],
    reserves: "called",
    form: "strict",
    unwinds: true,
    parameters: { ...EVERY, trig: startedBy("auto"), ...quiet({ playback: { ...NAME, forms: ["list"] } }) },
  },
} as const satisfies CueKinds;
