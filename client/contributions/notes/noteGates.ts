import { watchFrame } from "../../core/frame.ts";
import { publish } from "../../core/pageGlobals.ts";
import { edgesOfSpan } from "../../engine/cueEdges.ts";
import { geometry, referenceWidth } from "../../state/geometry.ts";
import { onProject } from "../../state/projectLife.ts";
import { transport } from "../../state/transport.ts";
import { isScoreView } from "../../state/view.ts";
import { hasPlayedHere, isCorrection, onRelocate } from "../../transport/jumps/relocate.ts";
import { beginBefore } from "../../transport/jumps/scoreStart.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import { annotations } from "../annotations.ts";
import { areContributionsShown } from "../showContributions.ts";
import { type GateState, lookAtGate } from "../triggers/gateRules.ts";
import { executeTrigger, isPlaying, joinTrigger, stopTrigger } from "../triggers/playTrigger.ts";
import { isScoreNote, type ScoreNote } from "./notePin.ts";
import { getPinById, lengthOf } from "./notes.ts";

/** Seconds: of what stops at a note's end without a fade of its own, and of what sounds on after one. */
const USUAL_FADE = 0.12;
const LATE_FADE = 0.08;

/** Notes that the playhead plays. */
let gated: readonly ScoreNote[] = [];
const states = new Map<string, GateState>();
/** When the playhead has begun them, in ms of this page's clock. */
const begunAt = new Map<string, number>();

function checkAnnotationPlayheadTriggers(): void {
  const { suppressCueTriggers, _isTeleporting, speedMultiplier } = transport;
  const mayStart = !suppressCueTriggers && !_isTeleporting;
  const unitsPerSecond = (referenceWidth() / transport.duration) * 1000 * Math.abs(speedMultiplier);
  for (const note of gated) attempt(note, () => checkNote(note, mayStart, unitsPerSecond));
}

function checkNote(note: ScoreNote, mayStart: boolean, unitsPerSecond: number): void {
  const { id, trigger } = note;
  const fadeOut = trigger?.playback?.fadeOut ?? 0;
  const start = startOf(note);
  const edges = edgesOfSpan({ start, end: start + lengthOf(note) });
  const known = states.get(id);
  const { state, act } = lookAtGate(known, edges, { fade: fadeOut * unitsPerSecond, mayStart });
  states.set(id, state);
  if (act === "start") {
    begunAt.set(id, performance.now());
    executeTrigger(note, { light: labelOf(note) });
  } else if (act === "fade") stopTrigger(note);
  else if (act === "stop") stopTrigger(note, known === "fading" ? LATE_FADE : fadeOut || USUAL_FADE);
}

const labelOf = ({ id }: ScoreNote) => getPinById(id)?.querySelector("[data-annotation-id]") ?? undefined;

function startOf({ placement }: ScoreNote): number {
  return geometry.scrollMode === "vertical" ? placement.y : placement.x;
}

/** A note that cannot be played keeps no other from its turn. */
function attempt({ id }: ScoreNote, act: () => void): void {
  try {
    act();
  } catch (error) {
    console.warn(`[annotation:playhead] check of "${id}" failed (non-fatal):`, error);
  }
}

/** The playhead is elsewhere now: what it was playing ends, and where it has landed nothing begins. */
function resetAnnotationPlayheadTriggers(): void {
  for (const note of gated) {
    const state = states.get(note.id);
    if (state === "playing" || state === "fading") attempt(note, () => stopTrigger(note, USUAL_FADE));
  }
  states.clear();
}

/** Where a playhead lands in a note, nothing begins. But who comes late hears what the others hear. */
shareStanding("note", {
  tell: () =>
    gated
      .filter((note) => states.get(note.id) === "playing" && isPlaying(note))
      .map(({ id }) => ({ uid: id, element: null, since: begunAt.get(id) ?? performance.now() })),
  join({ uid, since }) {
    const note = gated.find(({ id }) => id === uid);
    if (!note || states.get(note.id) !== "inside") return;
    states.set(note.id, "playing");
    begunAt.set(note.id, since);
    joinTrigger(note, (performance.now() - since) / 1000, labelOf(note));
  },
});
annotations.onChange((ids) => {
  const now = annotations
    .items()
    .filter(isScoreNote)
    .filter(({ trigger }) => trigger?.playheadTrigger);
  const left = new Set(now.map(({ id }) => id));
  for (const note of gated) {
    if (!ids.has(note.id) || left.has(note.id)) continue;
    if (states.get(note.id) === "playing") attempt(note, () => stopTrigger(note, USUAL_FADE));
    states.delete(note.id);
  }
  gated = now;
});
function look(): void {
  // A page that was a moment ahead of the room begins nothing twice.
  if (isScoreView() && areContributionsShown() && !hasPlayedHere()) checkAnnotationPlayheadTriggers();
}

watchFrame("annotationTriggers", look);
beginBefore(() => (areContributionsShown() ? gated.map(startOf) : []));
onRelocate(({ cause }) => {
  if (!isCorrection(cause)) resetAnnotationPlayheadTriggers();
  // A page that had only fallen out of step goes on with what it plays, and joins what the others do.
  else for (const [id, state] of states) if (state === "inside" || state === "outside") states.delete(id);
  // By the next frame, the playhead may have passed the beginning of a note right here.
  look();
});
onProject("opening", resetAnnotationPlayheadTriggers);
publish({ checkAnnotationPlayheadTriggers, resetAnnotationPlayheadTriggers });
