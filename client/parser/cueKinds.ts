import type { CueType } from "./ast.ts";

/** What is true of every cue of a kind, whatever its parameters say. What a kind does stands in its own folder. */
export interface CueKind {
  /** It runs on its element from where the playhead meets it. `trig:auto` starts it with the score instead. */
  readonly animates?: true;
  /** No animation, but back at its start as well once the playhead stands before it again. */
  readonly unwinds?: true;
  /** Only the clients that `playback:` names play it. */
  readonly sounds?: true;
  /** It lasts while the playhead is inside its element. Others fire as the playhead meets their leading edge. */
  readonly meets?: "region";
  /** A performer can play it by hand, and `extent:` widens its region. */
  readonly media?: true;
  /** It waits out a `tdelay:` itself, so that its element is armed at once. */
  readonly waitsItself?: true;
  /** The cues in its body fire with it. */
  readonly nests?: true;
  /** The parameters that can follow a signal; left out, all of them can. */
  readonly follows?: readonly string[];
}

export const CUE_KINDS: Readonly<Record<CueType, CueKind>> = {
  // Elements that move and change
  cueRotate: { animates: true, waitsItself: true, nests: true, follows: ["dur"] },
  cueScale: { animates: true, waitsItself: true, nests: true, follows: ["sx", "sy", "dur"] },
  cueTrans: { animates: true, waitsItself: true, follows: [] },
  cueColor: { animates: true, waitsItself: true, nests: true, follows: ["dur"] },
  cueO2P: { animates: true, waitsItself: true, nests: true, follows: ["dur", "rotspeed"] },
  cueFade: { animates: true, follows: ["dur", "from", "to"] },

  // Sounds
  cueAudio: { sounds: true, meets: "region", media: true, follows: [] },
  cueAudioPool: { sounds: true, meets: "region", media: true, follows: [] },
  cueAudioImpulse: { sounds: true, meets: "region", media: true, follows: [] },
  cueSynth: {
    sounds: true,
    meets: "region",
    media: true,
    follows: ["freq", "amp", "pan", "cutoff", "filterFreq", "q", "resonance"],
  },
  cueAudioStop: {},
  cueMetronome: {},
  cueAdc: { unwinds: true },

  // What is seen
  cueImage: { media: true, unwinds: true },
  cueVideo: { media: true, follows: ["opacity", "speed"] },
  cueText: { follows: ["speed"] },
  cueNotation: { follows: [] },
  cueDisplay: {},
  cueDraw: { unwinds: true },
  cueZoom: {},
  cueUi: { follows: ["opacity", "scale", "x", "y", "rotate", "dur"] },
  cueButton: {},
  cueStopwatch: {},

  // To the outside, and from there
  cueOsc: { meets: "region", follows: [] },
  cueMidi: { meets: "region" },
  cueOscOut: {},
  oscCtrl: {},
  oscCtrlNode: {},
  cueControlXY: {},
  cueExt: {},

  // The score and its pages
  cueNav: {},
  cuePage: {},
  cuePause: {},
  cuePin: {},
  cueSpeed: {},
  cueStop: {},

  cueRandom: {},
  cueUse: {},
  cueUnknown: {},
};
