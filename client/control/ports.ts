import type { CueType } from "../parser/ast.ts";

/** The parameters that can follow a signal, for the kinds of cue that have only some. */
const PORTS = new Map<CueType, ReadonlySet<string>>([
  ["cueAudio", new Set()],
  ["cueAudioPool", new Set()],
  ["cueAudioImpulse", new Set()],
  ["cueNotation", new Set()],
  ["cueOsc", new Set()],
  ["cueRotate", new Set(["dur"])],
  ["cueScale", new Set(["sx", "sy", "dur"])],
  ["cueTrans", new Set()],
  ["cueColor", new Set(["dur"])],
  ["cueO2P", new Set(["dur", "rotspeed"])],
  ["cueFade", new Set(["dur", "from", "to"])],
  ["cueUi", new Set(["opacity", "scale", "x", "y", "rotate", "dur"])],
  ["cueText", new Set(["speed"])],
  ["cueVideo", new Set(["opacity", "speed"])],
  ["cueSynth", new Set(["freq", "amp", "pan", "cutoff", "filterFreq", "q", "resonance"])],
]);

/** Null for a kind whose every parameter can follow one. */
export function portsFor(type: CueType): ReadonlySet<string> | null {
  return PORTS.get(type) ?? null;
}
