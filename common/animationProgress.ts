import type { MessageFields } from "./messages.ts";

type StateMap = NonNullable<MessageFields<"anim_state_snapshot">["animStateMap"]>;

/** What a page that joins late needs to pick an animation up. Instants are ms since the epoch, on the server. */
export type AnimationState = StateMap[string];

/** Progress (0 to 1) of an animation at a moment, as the room and a page that joins then both work it out. */
export function progressAt(
  { state, startedAt, dur, resumeT = 0, lastKnownT }: AnimationState,
  now: number,
): number {
  if (state !== "paused" && startedAt !== undefined && dur !== undefined && dur > 0) {
    return (Math.max(0, now - startedAt) / 1000 / dur + resumeT) % 1;
  }
  return lastKnownT ?? resumeT;
}
