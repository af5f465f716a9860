import type { Message, MessageFields } from "../../common/messages.ts";

type StateMap = NonNullable<MessageFields<"anim_state_snapshot">["animStateMap"]>;

/** What a page that joins late needs to pick an animation up. Instants are ms since the epoch. */
export type AnimationState = StateMap[string];

/** Progress (0 to 1) of an animation at a moment, as a page that joins then works it out. */
export function progressAt(
  { state, startedAt, dur, resumeT = 0, lastKnownT }: AnimationState,
  now: number,
): number {
  if (state !== "paused" && startedAt !== undefined && dur !== undefined && dur > 0) {
    return ((now - startedAt) / 1000 / dur + resumeT) % 1;
  }
  return lastKnownT ?? resumeT;
}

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
