import type { CueValue } from "../../parser/ast.ts";
import { type Range, valueIn } from "../../sound/graph/voiceEffects.ts";
import type { Point } from "./course.ts";

/** How each note comes and goes: `env:{a:0.01, d:0.2, s:0.5, r:0.4}`. */
export interface Envelope {
  /** Seconds, but for the sustained share of the level. */
  readonly attack: number;
  readonly decay: number;
  readonly sustain: number;
  readonly release: number;
}

/** Seconds below which a change is heard as a click. */
const SHORTEST = 0.003;
/** The share of a step that its note can fill before its end begins. */
const FILLED = 0.95;

const STAGES = {
  attack: { names: ["a", "attack"], usual: 0.02, from: 0, to: 60 },
  decay: { names: ["d", "decay"], usual: 0, from: 0, to: 60 },
  sustain: { names: ["s", "sustain"], usual: 1, from: 0, to: 1 },
  release: { names: ["r", "release"], usual: 0.1, from: 0, to: 60 },
} as const satisfies Record<keyof Envelope, Range>;

export function readEnvelope(value: CueValue | undefined): Envelope {
  return {
    attack: valueIn(value, STAGES.attack),
    decay: valueIn(value, STAGES.decay),
    sustain: valueIn(value, STAGES.sustain),
    release: valueIn(value, STAGES.release),
  };
}

/** A note that begins then and is held. */
export function heldNote(envelope: Envelope, since: number): Point[] {
  const { attack, decay, sustain } = audible(envelope);
  const top = since + attack;
  return [
    { at: top, value: 1 },
    { at: top + decay, value: sustain },
  ];
}

/** A note that is over after `length` seconds. Its stages get shorter where there is no room for them. */
export function wholeNote(envelope: Envelope, since: number, length: number): Point[] {
  const { attack, decay, sustain, release } = audible(envelope);
  const squeeze = Math.min(1, (FILLED * length) / (attack + decay + release));
  return [
    { at: since + attack * squeeze, value: 1 },
    { at: since + (attack + decay) * squeeze, value: sustain },
    { at: since + length - release * squeeze, value: sustain },
    { at: since + length, value: 0 },
  ];
}

function audible({ attack, decay, sustain, release }: Envelope): Envelope {
  return {
    attack: Math.max(SHORTEST, attack),
    decay: sustain < 1 ? Math.max(SHORTEST, decay) : decay,
    sustain,
    release: Math.max(SHORTEST, release),
  };
}
