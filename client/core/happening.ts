import { partOf, type ScoreEvent } from "../../common/scoreEvent.ts";
import { makeContext } from "./context.ts";

/**
 * What happens at this moment, and why. It holds for all that is called from there, so that nobody has to pass it on; what
 * follows later takes it along by `later`.
 */
export interface Happening {
  /**
   * Who has begun it. That says which other pages do the same:
   *
   * | `by`       | who                       | the other pages                                   |
   * | ---------- | ------------------------- | ------------------------------------------------- |
   * | `"hand"`   | a performer on this page  | do it once this page tells them                   |
   * | `"score"`  | the playhead              | do it by themselves                               |
   * | `"others"` | the others, as they told  | have done it                                      |
   * | null       | a script, or a signal     | do it if the same happens there                   |
   */
  readonly by: "hand" | "score" | "others" | null;
  /** What has begun it on all screens; null for what this page alone has to do. */
  readonly event: ScoreEvent | null;
  /** When it was due, in ms of this page's clock, however late the page comes to it; null for the present. */
  readonly due: number | null;
}

/**
 * Who has moved something, shown it or put it back, and so who hears of that from this page:
 *
 * | by            | who                                                | the room           | outside software   |
 * | ------------- | -------------------------------------------------- | ------------------ | ------------------ |
 * | `"here"`      | a performer on this page                           | hears it from here | hears it from here |
 * | `"everybody"` | every page by itself, as with a preset or a rewind | knows it           | hears one of them  |
 * | `"elsewhere"` | a performer on another page                        | knows it           | has heard it there |
 * | `"nobody"`    | it is put back to where the room has it            | knows it           | hears nothing      |
 */
export type DoneBy = "here" | "everybody" | "elsewhere" | "nobody";

const context = makeContext<Happening>({ by: null, event: null, due: null });

export const happening = context.get;

export function during<Result>(change: Partial<Happening>, act: () => Result): Result {
  return context.during({ ...context.get(), ...change }, act);
}

/** Does one of several things that begin together: what comes of each bears a name of its own. */
export function asPart<Result>(part: string | number, act: () => Result): Result {
  const { event } = happening();
  return during({ event: event && partOf(event, part) }, act);
}

export const isBy = (who: Happening["by"]): boolean => happening().by === who;

export const ofItself = <Result>(act: () => Result): Result => during({ by: "score" }, act);

/** Does what the others have done already, so that they need not hear of it. */
export const asTold = <Result>(act: () => Result): Result => during({ by: "others" }, act);

/** For the end, by a hand here, of what begins now: it concerns the others as much as the beginning does. */
export function asBegun<Result>(act: () => Result): () => Result {
  const { by } = happening();
  return () => during({ by }, act);
}

/**
 * For what follows later from what happens now: the same has begun it, and it belongs to the same event. With `seconds`, it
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
