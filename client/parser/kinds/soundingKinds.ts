import type { CueKinds } from "./cueKind.ts";

/** Sounds, and what beats time. */
export const SOUNDING_KINDS = {
  cueAudio: {
    words: ["audio"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    follows: [],
  },
  cueAudioPool: {
    words: ["audioPool"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    follows: [],
  },
  cueAudioImpulse: {
    words: ["audioImpulse"],
    reserves: "always",
    form: "own",
    sounds: true,
    meets: "region",
    media: true,
    follows: [],
  },
  cueSynth: {
    words: ["synth"],
    reserves: "always",
    sounds: true,
    meets: "region",
    media: true,
    follows: ["freq", "amp", "pan", "cutoff", "filterFreq", "q", "resonance"],
  },
  cueAudioStop: { words: [], form: "none" },
  cueMetronome: { words: ["metro", "metronome"] },
  cueAdc: { words: ["adc"], reserves: "called", form: "strict", unwinds: true },
} as const satisfies CueKinds;
