import type { CueAudioImpulse } from "../../parser/ast.ts";
import type { PatternGenerator } from "../../parser/patternGenerator.ts";
import type { LabelText } from "../displays/label.ts";
import { fmtNum, formatOverlayValue } from "../labels/valueTexts.ts";
import type { HitValues } from "../pools/drawHit.ts";
import { poolPath } from "../pools/poolFolder.ts";
import { numberIn } from "../voices/steps.ts";

/** What the waveform says of a process between its hits. */
export function cueDetails(cue: CueAudioImpulse): string {
  const { rate, jitter, poly, pan } = cue.params;
  const parts = [`path:${poolPath(cue)}`];
  if (rate) parts.push(`rate:${formatOverlayValue(rate)}`);
  if (jitter) parts.push(`jitter:${formatOverlayValue(jitter)}`);
  if (poly) parts.push(`poly:${String(poly)}`);
  if (pan) parts.push(`pan:${formatOverlayValue(pan)}`);
  return parts.join(" | ");
}

export interface ToldHit extends HitValues {
  readonly rate: number;
  readonly jitter: number;
  /** The pattern that its speed comes from, and the step it took. */
  readonly speeds: PatternGenerator | null;
  readonly step: number;
}

/** What it says of a hit; in a pattern of speeds, the one that it took stands out. */
export function hitDetails({ amp, speed, pan, rate, jitter, speeds, step }: ToldHit): LabelText {
  const steps = speeds?.values.flatMap((value, index) => {
    const text = formatOverlayValue(value);
    const isTaken = Math.abs((numberIn(value) ?? Number.NaN) - step) < 0.001;
    return [index > 0 ? "," : "", isTaken ? { marked: text } : text];
  });
  return [
    `amp:${fmtNum(amp)} | `,
    ...(speeds && steps ? [`pitch:${speeds.name}(`, ...steps, ")"] : [`speed:${fmtNum(speed)}`]),
    ` | pan:${fmtNum(pan)} | rate:${fmtNum(rate)}`,
    jitter === 0 ? "" : ` | jitter:${fmtNum(jitter)}`,
  ];
}
