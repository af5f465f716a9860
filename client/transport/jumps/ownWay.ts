import { randomSuffix } from "../../../common/randomSuffix.ts";
import {
  furtherOf,
  isOver,
  nameOfEvent,
  type Passage,
  type ScoreEvent,
  wayTo,
} from "../../../common/scoreEvent.ts";
import { during, happening } from "../../core/happening.ts";
import type { Scope } from "../../core/scope.ts";
import { onOtherProject, pieceScope } from "../../state/followedProject.ts";
import { isLed } from "../room/roomClock.ts";
import { isChosen, onRelocate } from "./relocate.ts";

/**
 * The way that the score takes by itself, its own jumps among them. It ends when a performer goes elsewhere: what was
 * still to come on it comes no more, and nothing that began on it leads the room away from where it has been taken.
 */
let passage = newWay();
let way = pieceScope().child();
/** What the score has done by itself, the latest last. */
let done: readonly { readonly event: ScoreEvent; readonly name: string }[] = [];
const MOST_DONE = 100;

export const passageNow = (): Passage => passage;

export function ownWay(): Scope {
  if (way.signal.aborted) way = pieceScope().child();
  return way;
}

/** Takes the room's word on where the score is on its way. */
export function followPassage(said: Passage): void {
  takePassage(said.way === passage.way ? furtherOf(passage, said) : said);
}

/** The same, though this page may have been further: it comes anew. */
export function takePassage(said: Passage): void {
  const isLeft = said.way !== passage.way;
  passage = said;
  if (isLeft) way.dispose();
}

/** A jump has led this page to where the passage begins: what it may have met there already happens anew. */
export function joinPassage(said: Passage): void {
  takePassage(said);
  done = done.filter(({ event }) => event.way !== said.way || event.count < said.count);
}

/** The playhead meets this on all screens: `cue` is what they all call it. */
export function asMet<Result>(cue: string, act: () => Result): Result {
  return during({ event: { ...passage, cue } }, act);
}

/** A performer begins it here, and all pages do it then. */
export function byHand<Result>(act: () => Result): Result {
  return during({ event: { ...passage, cue: randomSuffix(), step: "pressed" } }, act);
}

/** What this page has begun, and others perhaps as well: nobody knows it again, but where somebody has left the way it is over. */
export const unnamedEvent = (): ScoreEvent => ({ ...passage, cue: "" });

/** The score has led on by itself, or turned round: its cues may be met anew. */
export function beginPassage(): void {
  passage = { ...passage, count: passage.count + 1 };
}

/** The score has been taken elsewhere since that began which happens now. */
export function isWayLeft(): boolean {
  const { event } = happening();
  return event !== null && isOver(event, passage);
}

/**
 * Whether `what` happens by this event for the first time, as far as this page has done so or heard of it. What bears no name
 * may always be new.
 */
export function isFirst(what: string): boolean {
  const { event } = happening();
  if (!event?.cue) return true;
  const name = `${what} ${nameOfEvent(event)}`;
  if (done.some((one) => one.name === name)) return false;
  // Without the others, this page may be further than they are, and come by once more with them.
  if (isLed()) done = [...done, { event, name }].slice(-MOST_DONE);
  return true;
}

/** Whether what happens now may lead the room on from here: another page may have come to it earlier. */
export const leadsOn = (): boolean => isFirst("lead");

function newWay(): Passage {
  return { way: randomSuffix(), count: 0 };
}

onRelocate(({ x, cause }) => {
  if (isChosen(cause)) joinPassage(wayTo(x, passage));
  else if (cause === "cue") beginPassage();
  // A script moves this page alone.
  else if (cause === "script") joinPassage(passage);
});
onOtherProject(() => takePassage(newWay()));
