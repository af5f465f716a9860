import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";

/** How a cue answers to clicks. */
export type ClickKind =
  /** Every click opens it. */
  | "film"
  /** Every click adds a voice. */
  | "voices"
  /** One voice, which clicks pause and let go on. */
  | "voice"
  /** A click starts it. */
  | "other";

export function clickKindOf(cue: CueAst): ClickKind {
  if (cue.type === "cueVideo") return "film";
  if (cue.type === "cueAudioPool") return "voices";
  if (cue.type !== "cueAudio") return "other";
  const varies = [cueParameter(cue, "speed"), cueParameter(cue, "pan")].some(
    (value) => typeof value === "object" && value !== null,
  );
  return varies || Number(cueParameter(cue, "poly") ?? 1) !== 1 ? "voices" : "voice";
}

export interface Click {
  readonly kind: ClickKind;
  readonly isSounding: boolean;
  /** It came right after another one. */
  readonly isSecond: boolean;
  readonly withShift: boolean;
}

/** A single voice, or what starts one, waits whether the click becomes a double click. */
export function answerTo({
  kind,
  isSounding,
  isSecond,
  withShift,
}: Click): "fire" | "stop" | "stop oldest" | "wait" {
  if (kind === "film") return "fire";
  if (isSecond && isSounding) return "stop";
  if (kind === "voices") return withShift && isSounding ? "stop oldest" : "fire";
  return "wait";
}
