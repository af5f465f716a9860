import { type AnimationState, progressAt } from "../../../common/animationProgress.ts";
import type { Message } from "../../../common/messages.ts";

/** The state after a performer started, resumed or paused the animation. */
export function afterArming(known: AnimationState, said: Message<"arm_sync">, now: number): AnimationState {
  const progress = progressAt(known, now);
  const place = { ...countsOf(said), beside: said.beside ?? undefined };
  if (said.state === "paused")
    return { ...known, ...place, state: "paused", pausedAt: now, lastKnownT: said.resumeT ?? progress };
  return {
    ...known,
    ...place,
    state: "running",
    startedAt: now,
    resumeT: said.resumeT ?? said.startT ?? progress,
    ...(said.dur ? { dur: said.dur } : {}),
  };
}

/** Its direction, rounds and step, which replace all that were known before. */
export function countsOf({ dir, round, step }: Partial<Message<"arm_sync">>) {
  return { dir: dir ?? undefined, round: round ?? undefined, step: step ?? undefined };
}
