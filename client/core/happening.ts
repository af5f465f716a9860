import { partOf, type ScoreEvent } from "../../common/scoreEvent.ts";
import { makeContext } from "./context.ts";

/**
 * What happens at this moment, and why. It holds for all that is called from there, so that nobody has to pass it on; what
 * follows later takes it along by `later`.
 */
export interface Happening {
  /**
   * The page does it of itself, as its playhead comes to a cue, in contrast to what a hand does here. Elsewhere it happens
   * by itself as well: on a device that goes its own way, it is nobody's word.
   */
  readonly isOfItself: boolean;
  /** What has begun it on all screens; null for what this page alone has to do. */
  readonly event: ScoreEvent | null;
  /** When it was due, in ms of this page's clock, however late the page comes to it; null for the present. */
  readonly due: number | null;
}

const context = makeContext<Happening>({ isOfItself: false, event: null, due: null });

export const happening = context.get;

export function during<Result>(change: Partial<Happening>, act: () => Result): Result {
  return context.during({ ...context.get(), ...change }, act);
}

/** Does one of several things that begin together: what comes of each bears a name of its own. */
export function asPart<Result>(part: string | number, act: () => Result): Result {
  const { event } = happening();
  return during({ event: event && partOf(event, part) }, act);
}

export const isOfItself = (): boolean => happening().isOfItself;

export const ofItself = <Result>(act: () => Result): Result => during({ isOfItself: true }, act);

/** For what a hand ends here that has begun now: as much as that, it concerns the others. */
export function asOfItself<Result>(act: () => Result): () => Result {
  const was = isOfItself();
  return () => during({ isOfItself: was }, act);
}

/**
 * For what follows later from what happens now: it is as much a hand's, and belongs to the same event. With `seconds`, it
 * also counts as due that much later; without, it has a moment of its own.
 */
export function later<Args extends unknown[], Result>(
  act: (...args: Args) => Result,
  seconds?: number,
): (...args: Args) => Result {
  const { due, ...cause } = happening();
  const then = seconds === undefined ? cause : { ...cause, due: (due ?? performance.now()) + seconds * 1000 };
  return (...args) => during(then, () => act(...args));
}
