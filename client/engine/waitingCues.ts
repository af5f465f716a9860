import { isTooLate, type ScoreEvent, stepOf } from "../../common/scoreEvent.ts";
import { isBy } from "../core/happening.ts";
import type { Scope } from "../core/scope.ts";
import type { CueAst } from "../parser/ast.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { onProject, pieceScope } from "../state/followedProject.ts";
import { eventNow, passageNow } from "../transport/jumps/eventIdentity.ts";
import { onRelocate } from "../transport/jumps/relocate.ts";
import { cueUid } from "./cueUid.ts";
import { behaviourOf, type Firing } from "./defineCue.ts";
import { onSoundsStopped } from "./sounds.ts";
import { onStopped } from "./stopCue.ts";

/** A cue behind the playhead whose `tdelay:` is not over. Whatever would end it once it has begun calls it off. */
interface Delayed {
  readonly cue: CueAst;
  readonly element: Element | null;
  /** When it was fired, in ms of this page's clock, and by which event. */
  readonly since: number;
  readonly event: ScoreEvent;
  /** A performer has fired it: the others hear of it only once it begins. */
  readonly isByHand: boolean;
  readonly scope: Scope;
  /** It was called off, and does not begin. */
  isOver: boolean;
}

const delayed = new Set<Delayed>();

export const delayedCues = (): readonly Readonly<Delayed>[] => [...delayed];

/** Whether a cue has had no effect although the playhead has passed it. */
export function hasNotBegun(cue: CueAst, element: Element | null): boolean {
  return delayedCues().some((known) => isOf(known, cue, element));
}

/** Notes that a cue was called off on the others' screens, before this page came. */
export function noteCalledOff(cue: CueAst, element: Element | null): void {
  awaitCue(cue, { element });
  callOffCue(cue, element);
}

/** Answers a scope that lasts for as long as the cue is still to come. */
export function awaitCue(cue: CueAst, { element, missed = 0 }: Firing): Scope {
  const scope = pieceScope().child();
  const since = performance.now() - missed * 1000;
  const event = eventNow(cue.type);
  const now: Delayed = { cue, element, since, event, isByHand: isBy("hand"), scope, isOver: false };
  forgetCalledOff((known) => isOf(known, cue, element));
  delayed.add(now);
  scope.add(() => now.isOver || delayed.delete(now));
  return scope;
}

export function callOffCue(cue: CueAst, element: Element | null): void {
  callOff((known) => isOf(known, cue, element));
}

/** Whether this is the waiting cue of that element. Cues with the same text may share one tree. */
const isOf = (known: Delayed, cue: CueAst, element: Element | null) =>
  known.cue === cue && known.element === element;

function callOff(isMeant: (known: Delayed) => boolean): void {
  for (const known of [...delayed]) {
    if (!isMeant(known)) continue;
    known.isOver = true;
    known.scope.dispose();
  }
}

function forgetCalledOff(isMeant: (known: Delayed) => boolean = () => true): void {
  for (const known of delayed) if (known.isOver && isMeant(known)) delayed.delete(known);
}

const isCalledSo = ({ cue, element }: Delayed, uid: string | null) =>
  uid === null || cueUid(cue, element) === uid;

const isHeard = ({ type }: CueAst) => type === "cueMetronome" || CUE_KINDS[type]?.sounds === true;

onSoundsStopped((uid) => callOff((known) => isHeard(known.cue) && isCalledSo(known, uid)));
onStopped((uid) =>
  callOff((known) => behaviourOf(known.cue.type)?.stop !== undefined && isCalledSo(known, uid)),
);
onRelocate(() => {
  callOff(({ event }) => isTooLate(stepOf(event), passageNow()));
  forgetCalledOff();
});
onProject("another", () => forgetCalledOff());
