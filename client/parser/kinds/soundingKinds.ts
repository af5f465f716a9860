import { type CueKinds, consistent } from "./cueKind.ts";
import { EVERY, FADE, FILE_SOUND, FOLDER_SOUND, FREQUENCY, RESONANCE, SOUND, startedBy } from "./families.ts";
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
  SENDING,
  SHAPE,
  SHARE,
  STEPS,
  SWITCH,
  TRUE_OR_FALSE,
} from "./usualValues.ts";

const DRAWN_SECONDS = { ...SECONDS, forms: DRAWN } as const;

/** What a tone can have for itself, so that a tune is a pattern of them. */
const TONE = {
  freq: { number: { unit: "Hz", from: 1, to: 20_000 }, text: "pitch", forms: STEPS },
  amp: { number: { from: 0, to: 0.25 }, forms: STEPS },
  dur: { ...SECONDS, forms: STEPS },
  filter: {
    ...SOUND.filter,
    fields: {
      ...SOUND.filter.fields,
      freq: { ...FREQUENCY, forms: STEPS, otherNames: ["cutoff"] },
      q: { ...RESONANCE, forms: STEPS },
    },
  },
} as const;

/** Sounds, and what beats time. */
export const SOUNDING_KINDS = consistent({
  cueAudio: {
    words: ["audio"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    isForAll: false,
    needs: ["src"],
    parameters: {
      ...FILE_SOUND,
      src: { text: "sound file" },
      amp: COUNT,
      loop: COUNT,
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
    isForAll: false,
    needs: ["path"],
    parameters: {
      ...FOLDER_SOUND,
      ...quiet({
        loop: COUNT,
        /** `path:` is that of a file. */
        singleFile: SWITCH,
        /** `overlap:true` is `poly:99`. */
        overlap: SWITCH,
        /** Of what a stop ends. */
        fadeOut: { ...FADE, otherNames: ["fadeout"] },
        osc: SENDING,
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
    isForAll: false,
    needs: ["path"],
    parameters: {
      ...FOLDER_SOUND,
      rate: COUNT,
      jitter: COUNT,
      speed: { ...FOLDER_SOUND.speed, forms: STEPS },
      lifetime: { ...SECONDS, words: ["region", "process"] },
      fadeOut: { ...FADE, otherNames: ["fadeout"] },
      release: { ...SECONDS, otherNames: ["rel"] },
    },
  },
  cueSynth: {
    words: ["synth"],
    reserves: "always",
    sounds: true,
    meets: "region",
    media: true,
    isForAll: false,
    follows: ["freq", "amp", "pan", "cutoff", "q"],
    parameters: {
      ...SOUND,
      ...TONE,
      wave: {
        words: ["sine", "triangle", "square", "saw", "white", "pink", "brown"],
        otherWords: ["sawtooth", "noise"],
        anyCase: true,
      },
      stopAfter: { ...DRAWN_SECONDS, otherNames: ["stop", "lifeDur"] },
      env: {
        fields: {
          a: { ...DRAWN_SECONDS, otherNames: ["attack"] },
          d: { ...DRAWN_SECONDS, otherNames: ["decay"] },
          s: { ...SHARE, forms: DRAWN, otherNames: ["sustain"] },
          r: { ...DRAWN_SECONDS, otherNames: ["release"] },
        },
      },
      envPerStep: { ...SWITCH, otherNames: ["articulate"] },
      glide: { number: { unit: "s", from: 0, to: 10 }, forms: DRAWN },
      /** What stays as it is stands in `filter:`. */
      cutoff: { calls: ["follow"], needs: "filter", otherNames: ["filterFreq"] },
      rel: { ...DRAWN_SECONDS, otherNames: ["release", "fadeOut", "fadeout"] },
      lifetime: { words: ["region", "process"], anyCase: true, otherNames: ["life"] },
      ...quiet({
        q: { calls: ["follow"], needs: "filter", otherNames: ["resonance"] },
        fadeIn: { ...DRAWN_SECONDS, otherNames: ["fadein"] },
        interp: { words: ["step"], otherWords: ["smooth"], anyCase: true },
        retrigger: SWITCH,
        toggle: SWITCH,
        poly: { ...COUNT, forms: DRAWN },
        /** Whole notes, each with parameters of its own: `Pseq(synth(freq:440), synth(freq:220))`. */
        pattern: {
          forms: ["pattern"],
          fields: {
            ...TONE,
            cutoff: TONE.filter.fields.freq,
            q: TONE.filter.fields.q,
            pattern: { forms: ["pattern"] },
          },
        },
        /** Of what is seen before it sounds. */
        overlay: { ...COUNT, otherWords: ["true", "false"] },
        osc: SENDING,
        oscaddr: OSC_ADDRESS,
      }),
    },
  },
  cueAudioStop: { words: [], isForAll: false, form: "none", parameters: {} },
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
      hideTrigger: { ...ONLY_ONE, otherWords: ["false"], otherNames: ["hideTarget"] },
      hold: SECONDS,
      osc: SWITCH,
    },
  },
  cueAdc: {
    words: ["adc"],
    reserves: "called",
    form: "strict",
    unwinds: true,
    isForAll: false,
    parameters: { ...EVERY, trig: startedBy("auto"), ...quiet({ playback: { ...NAME, forms: ["list"] } }) },
  },
} as const satisfies CueKinds);
