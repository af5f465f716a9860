import { makeContext } from "../../core/context.ts";
import { makeScope, type Scope } from "../../core/scope.ts";
import { pieceScope } from "../../state/followedProject.ts";
import { isChosen, onRelocate } from "./relocate.ts";

/**
 * The way that the score takes by itself, its own jumps among them. It ends when a performer goes elsewhere: what was
 * still to come on it comes no more, and nothing that began on it leads the room away from where it has been taken.
 */
let way = pieceScope().child();
/** On which way that was asked for which happens now; null for the present one. */
const asked = makeContext<Scope | null>(null);

export function ownWay(): Scope {
  if (way.signal.aborted) way = pieceScope().child();
  return way;
}

export function leaveOwnWay(): void {
  way.dispose();
}

/** For what follows later, as at the end of a text: it knows then whether somebody has gone elsewhere meanwhile. */
export function onThisWay(act: () => void): () => void {
  const here = asked.get() ?? ownWay();
  return () => asked.during(here, act);
}

/** What a page has only joined has begun on the others' way, and they know where it leads. */
export function onNoWay<Result>(act: () => Result): Result {
  return asked.during(NOWHERE, act);
}

const NOWHERE = makeScope();
NOWHERE.dispose();

/** Somebody has gone elsewhere since that began which happens now. */
export function isWayLeft(): boolean {
  return asked.get()?.signal.aborted === true;
}

onRelocate(({ cause }) => {
  if (isChosen(cause)) leaveOwnWay();
});
