import type { CueValue } from "../../parser/ast.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { numberIn } from "./steps.ts";

/** What an `audio(...)` cue, a pool or a performer asks for. Values stand as written in a cue. */
export interface AudioRequest {
  /** A file of the project's sounds; its ending may be left out when it is "wav". */
  readonly src?: CueValue | undefined;
  /** `src` when left out. */
  readonly uid?: CueValue | undefined;
  readonly amp?: CueValue | undefined;
  /** Negative to play backwards. */
  readonly speed?: CueValue | undefined;
  readonly pitch?: CueValue | undefined;
  readonly pan?: CueValue | undefined;
  /** How often it is played; 0 for ever. */
  readonly loop?: CueValue | undefined;
  readonly fade?: CueValue | undefined;
  readonly fadeIn?: CueValue | undefined;
  readonly fadeOut?: CueValue | undefined;
  readonly in?: CueValue | undefined;
  readonly out?: CueValue | undefined;
  readonly seg?: CueValue | undefined;
  readonly toggle?: CueValue | undefined;
  readonly poly?: CueValue | undefined;
  readonly filter?: CueValue | undefined;
  readonly delay?: CueValue | undefined;
  readonly reverb?: CueValue | undefined;
  readonly outputBus?: CueValue | undefined;
  /** Where its waveform shows: "self" on its own element, the id of another one, or "none". */
  readonly waveform?: CueValue | undefined;
  readonly overlay?: CueValue | undefined;
  /** Kind and name of the audio object that plays. */
  readonly audioObjectType?: CueValue | undefined;
  readonly audioObjectLabel?: CueValue | undefined;
}

/** How often a file is played; for ever when 0 is written. */
export function playsIn(loop: CueValue | undefined): number {
  const plays = numberIn(loop) ?? 1;
  return plays === 0 ? Number.POSITIVE_INFINITY : Math.max(1, plays);
}

/** Null when there is no place between left and right to be read. */
export function panIn(value: CueValue | undefined): number | null {
  const pan = numberIn(evalMaybeRandom(value));
  return pan === undefined ? null : Math.min(1, Math.max(-1, pan));
}

/** Whether nobody knows before where in the file its plays begin: then all of it has to be at hand. */
export function jumpsAbout(request: Pick<AudioRequest, "in" | "seg">): boolean {
  return [request.in, request.seg].some((value) => value !== undefined && numberIn(value) === undefined);
}
