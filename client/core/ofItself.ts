import { makeContext } from "./context.ts";

/**
 * What the page does of itself, as its playhead comes to a cue, in contrast to what a hand does here. Elsewhere it happens
 * by itself as well: on a device that goes its own way, it is nobody's word.
 */
const context = makeContext(false);

export const isOfItself = context.get;

export const ofItself = <Result>(act: () => Result): Result => context.during(true, act);

/** What follows later is as much a hand's as what it follows from. */
export function asNow<Result>(act: () => Result): () => Result {
  const was = context.get();
  return () => context.during(was, act);
}
