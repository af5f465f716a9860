import { type AnimationState, progressAt } from "../../common/animationProgress.ts";
import type { Message } from "../../common/messages.ts";

/** The state after a performer started, resumed or paused the animation. */
export function afterArming(known: AnimationState, said: Message<"arm_sync">, now: number): AnimationState {
  const progress = progressAt(known, now);
  if (said.state === "paused") return { ...known, state: "paused", pausedAt: now, lastKnownT: progress };
  return {
    ...known,
    state: "running",
    startedAt: now,
    resumeT: said.resumeT ?? said.startT ?? progress,
    ...(said.dur ? { dur: said.dur } : {}),
  };
}
