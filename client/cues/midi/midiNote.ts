import type { ArgsOf, CueValue } from "../../parser/ast.ts";
import type { VisualSample } from "../../score/visualSample.ts";

/** A note as the instrument gets it; `gate` 0 ends it. */
export interface MidiNote {
  readonly ch: number;
  readonly note: number;
  readonly vel: number;
  readonly gate: 0 | 1;
}

const LOWEST = 36;
const HIGHEST = 84;
const USUAL_VELOCITY = 80;

/**
 * The note of a cue whose element looks like this: as high as it stands, unless `note:` or `pitch:` names one, and
 * with `vel:size` as loud as it is large. Null when what is written is no note.
 */
export function readNote(args: ArgsOf<"cueMidi">, look: VisualSample): MidiNote | null {
  const written = new Map(args.map(({ type, value }) => [type, value]));
  const channel = numberIn(written.get("ch") ?? written.get("channel")) ?? 1;
  const ch = Math.round(Math.min(16, Math.max(1, channel)));
  const pitch = written.get("pitch");
  const [, low, high] = typeof pitch === "string" ? pitch.split("-") : [];
  const lo = numberIn(low) ?? numberIn(written.get("lo")) ?? LOWEST;
  const hi = numberIn(high) ?? numberIn(written.get("hi")) ?? HIGHEST;
  const fixed = numberIn(written.get("note")) ?? (typeof pitch === "number" ? pitch : undefined);
  const note = Math.round(fixed ?? lo + look.y * (hi - lo));
  if (!Number.isFinite(note)) return null;

  const gate = written.get("gate");
  const vel = velocityOf(written.get("vel"), look);
  const isOver = vel === 0 || (gate !== undefined && !numberIn(gate));
  return isOver ? { ch, note, vel: 0, gate: 0 } : { ch, note, vel, gate: 1 };
}

function velocityOf(vel: CueValue | undefined, look: VisualSample): number {
  if (vel === "size" || vel === "x" || vel === "y") {
    const seen = Math.round(look[vel] * 127) || USUAL_VELOCITY;
    return Math.min(127, Math.max(1, seen));
  }
  return Math.min(127, Math.max(0, Math.round(numberIn(vel) ?? USUAL_VELOCITY)));
}

function numberIn(value: CueValue | undefined): number | undefined {
  const number = typeof value === "string" && value.trim() === "" ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : undefined;
}
