/** Parameters that several kinds of cue share. Help pages add them to their own by `shares`. */
import { type Parameter, quiet } from "./parameter.ts";
import {
  COUNT,
  CUE,
  DRAWN,
  NAME,
  OSC_ADDRESS,
  SECONDS,
  SENDING,
  SHARE,
  SWITCH,
  TEXT,
  UNITS,
} from "./usualValues.ts";

/** The words after `trig:` that name what fires a cue; any other word is the uid of an object that passes by. */
export const STARTERS = [
  "playhead",
  "manual",
  "auto",
  "click",
  "touch",
  "toggle",
  "extent",
  "osc",
  "midi",
  "edge",
  "none",
] as const;

/**
 * What starts a cue in place of the playhead: these words, a signal, or an object. Where "auto" is none of them, the
 * playhead starts it all the same.
 */
export function startedBy(...words: readonly (typeof STARTERS)[number][]): Parameter {
  return {
    words: ["playhead", "manual", ...words],
    otherWords: ["auto", "none"],
    anyCase: true,
    text: "starter",
  };
}

/** What the playhead enters from either side, and leaves again. */
export const ENTERED = {
  uid: NAME,
  trig: startedBy(),
  click: SWITCH,
  tdelay: SECONDS,
  if: { text: "condition" },
  once: SWITCH,
  /** How long its element stays at the playhead. */
  pin: SECONDS,
  ...quiet({
    /** A finger drags its element, and a touch still starts the cue. */
    "drag-click": SWITCH,
    /** A finger drags its element by an area that lies over it. */
    "drag-html": SWITCH,
  }),
} as const;

export const EVERY = {
  ...ENTERED,
  /** It also fires as the score runs backwards, at the element's end by 1, at its beginning by 2. */
  revtrig: { words: ["0", "1", "2"], otherWords: ["true", "false"] },
} as const;

/** What moves and changes its element. */
export const ANIMATION = {
  ...EVERY,
  trig: startedBy("auto", "click", "osc", "midi"),
  midi: { text: "midi" },
  init: { words: ["show", "hide", "ghost", "armed"], calls: ["fadein", "armed"] },
  sync: SWITCH,
  osc: SENDING,
  oscaddr: OSC_ADDRESS,
  ...quiet({
    /** "off" lets it go on while nobody sees it. */
    observer: { words: ["on", "off"], otherWords: ["1", "0", "true", "false", "yes", "no"], anyCase: true },
    group: NAME,
  }),
} as const;

/** What performers can also switch by two taps. */
export const TOGGLED = {
  ...ANIMATION,
  oscToggle: { ...SWITCH, otherNames: ["osctoggle"] },
  toggleStates: { ...TEXT, forms: ["list"], otherNames: ["togglestates"] },
  toggleColors: {
    text: "colour",
    /** "#client" is that of the performer who has switched it. */
    words: ["none", "#client"],
    otherWords: ["client", "null"],
    forms: ["list", "quoted list"],
    otherNames: ["togglecolors"],
  },
  onToggle: { ...CUE, otherNames: ["ontoggle"] },
} as const;

export const FREQUENCY = { number: { unit: "Hz", from: 20, to: 20_000 }, forms: DRAWN } as const;
export const RESONANCE = { number: { from: 0, to: 30 }, forms: DRAWN } as const;
const MIX = { ...SHARE, forms: DRAWN } as const;

export const SOUND = {
  ...ENTERED,
  playback: { ...NAME, forms: ["list"] },
  extent: UNITS,
  pan: { number: { from: -1, to: 1 }, forms: DRAWN },
  filter: {
    ...SWITCH,
    fields: {
      type: {
        words: ["lp", "hp", "bp"],
        otherWords: [
          "lowpass",
          "highpass",
          "bandpass",
          "notch",
          "allpass",
          "peaking",
          "lowshelf",
          "highshelf",
        ],
        anyCase: true,
        otherNames: ["mode"],
      },
      freq: { ...FREQUENCY, otherNames: ["cutoff"] },
      q: RESONANCE,
    },
  },
  delay: {
    ...SWITCH,
    fields: {
      time: { number: { unit: "s", from: 0, to: 5 }, forms: DRAWN },
      fb: { number: { from: 0, to: 0.98 }, forms: DRAWN, otherNames: ["feedback"] },
      mix: MIX,
    },
  },
  reverb: {
    ...SWITCH,
    fields: {
      mix: { ...MIX, otherNames: ["amount"] },
      time: { number: { unit: "s", from: 0.05, to: 6 }, forms: DRAWN },
      damp: { number: { unit: "Hz", from: 200, to: 12_000 }, forms: DRAWN },
    },
  },
  /** "self" is its own shape. */
  waveform: { ...NAME, words: ["none", "self"], otherWords: ["0"] },
  ...quiet({ audioObjectType: TEXT, audioObjectLabel: TEXT }),
} as const;

/** `'10%'` is a share of the length. */
export const FADE = { ...SECONDS, text: "percentage", calls: ["rand", "irand"] } as const;

export const FILE_SOUND = {
  ...SOUND,
  /** What is said of a sound that shows no picture. */
  overlay: {
    words: ["off", "brief", "full"],
    otherWords: ["none", "false", "short", "min", "expanded", "true"],
    anyCase: true,
    number: { from: 0, to: 2 },
    needs: "waveform",
  },
  speed: { number: {}, forms: ["random", "pattern"], otherNames: ["pitch"] },
  poly: COUNT,
  ...quiet({ outputBus: NAME, reverse: SWITCH, bidirectional: SWITCH }),
} as const;

export const FOLDER_SOUND = {
  ...FILE_SOUND,
  path: { text: "sound folder" },
  mode: { words: ["shuffle", "rand", "sequential"] },
  amp: { ...SHARE, forms: DRAWN },
  speedRandom: { ...COUNT, otherNames: ["pitchRandom"] },
  reverse: SWITCH,
  bidirectional: SWITCH,
  pitchMode: { words: ["range", "pattern"], otherWords: ["none"] },
  pitchMin: { ...COUNT, needs: "pitchMode" },
  pitchMax: { ...COUNT, needs: "pitchMode" },
  pitchValues: { number: {}, forms: ["list"], needs: "pitchMode" },
  pitchPattern: { words: ["Pseq", "Pshuf", "Prand", "Pxrand"], needs: "pitchMode" },
  fadeIn: { ...FADE, otherNames: ["fadein"] },
  ...quiet({
    fade: FADE,
    panRandom: SHARE,
    /** The ending of files that are listed without one. */
    format: TEXT,
    glob: NAME,
  }),
} as const;
