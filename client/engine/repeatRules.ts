import type { RepeatState } from "../state/repeats.ts";

/** An end counts no more than once in this time, in ms. */
const BETWEEN_PASSES_MS = 500;

/** What follows when the playhead has reached the end of a repeat's section. */
export type AfterPass = "another pass" | "stop" | "resume elsewhere" | "play on";

/** Whether the repeat takes notice of its end at this moment of the wall clock. */
export function isListening(repeat: RepeatState, now: number): boolean {
  const { active, ready, busy, initialJumpDone, jumpCooldownUntil, lastTriggerTime = 0 } = repeat;
  const isOpen = active && ready && initialJumpDone && !busy;
  return isOpen && now >= jumpCooldownUntil && now - lastTriggerTime >= BETWEEN_PASSES_MS;
}

/** Decides what follows. `passes` includes the one that has just ended. */
export function afterPass(repeat: RepeatState, passes: number): AfterPass {
  if (repeat.isInfinite || passes < repeat.count) return "another pass";
  if (repeat.action === "stop") return "stop";
  return repeat.resumeId && repeat.resumeId !== "self" ? "resume elsewhere" : "play on";
}
