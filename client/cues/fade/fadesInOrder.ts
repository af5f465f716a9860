import { meetCue } from "../../animation/course.ts";
import { onCueCheck } from "../../engine/checkCueTriggers.ts";
import { unwindsWithPlayhead } from "../../engine/crossing.ts";
import { edgesOf } from "../../engine/cueEdges.ts";
import { hasCondition } from "../../engine/passedCues.ts";
import { hasNotBegun } from "../../engine/waitingCues.ts";
import { isOnScore, playedSpanOf } from "../../score/worldCoords.ts";
import { type CueEntry, cueState } from "../../state/cueState.ts";
import { referenceWidth } from "../../state/geometry.ts";
import { unitsBetween } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { type Drawn, restoreOpacity, showOpacity } from "./opacity.ts";
import { endFade, type Fade, fadeOn, showSince } from "./playFade.ts";
import { waitingOpacity } from "./readFade.ts";

/**
 * How elements look that fade, wherever the playhead is put: as the last fade behind it has left them, and before the
 * first one as that will begin. So a page that comes late, or a drawing that was just saved, shows what the others
 * show.
 */
const fades = new Set<Fade>();
/** The fade behind the playhead by which each element looks as it does. */
const lookOf = new WeakMap<Drawn, Fade | null>();
let hasJumped = false;
let isRewound = false;
let hasNew = false;

/** Lets an element wait for its fade. Of several on one element and target, the last one counts. */
export function noteFade(fade: Fade): void {
  for (const other of fades) if (other.el === fade.el && other.target === fade.target) fades.delete(other);
  fades.add(fade);
  lookOf.delete(fade.target);
  hasNew = true;
  if (!fade.cfg.startsWithScore && !fadeOn(fade.target)) wait(fade);
}

/** To be called when a fade's cue has gone or changed. */
export function forgetFade(fade: Fade): void {
  endFade(fade);
  fades.delete(fade);
  for (const { target } of fades) if (target === fade.target) return;
  lookOf.delete(fade.target);
  restoreOpacity(fade.target);
}

/** Takes a fade back, as all animations are: its element looks as the playhead's place asks, or as it was drawn. */
export function resetFade(fade: Fade): void {
  endFade(fade);
  const isArranged = [...fades].some(({ target }) => target === fade.target);
  if (!isArranged) restoreOpacity(fade.target);
  lookOf.delete(fade.target);
  hasNew ||= isArranged;
}

/** To be called when a fade has fired: its element looks by that from now on. */
export function noteFired(fade: Fade): void {
  if (fades.has(fade)) lookOf.set(fade.target, fade);
}

interface Occasion {
  /** Also what lies between the start of the score and the playhead waits again. */
  readonly all?: boolean;
  /** The playhead plays on, and only some fades have just been read. */
  readonly onlyNew?: boolean;
}

export function arrangeFades({ all = false, onlyNew = false }: Occasion = {}): void {
  let waiting = 0;
  let left = 0;
  for (const [target, ordered] of byTarget()) {
    if (onlyNew && lookOf.has(target)) continue;
    const passed = ordered.filter(({ fade, ahead }) => ahead <= 0 && !isWithoutEffect(fade));
    const last = passed.at(-1);
    const first = all ? ordered[0] : ordered[passed.length];
    const before = lookOf.get(target);
    lookOf.set(target, last?.fade ?? null);
    if (first && !first.fade.cfg.startsWithScore && (all || !last)) {
      waiting += 1;
      if (!isOfHands(target)) wait(first.fade);
    } else {
      left += 1;
      if (last && last.fade !== before && !isOfHands(target)) settle(last);
    }
  }
  if (waiting + left === 0) return;
  const others = left > 0 ? `, left ${left} already past the playhead alone` : "";
  console.log(`[fade] re-primed ${waiting} fade(s)${others}`);
}

/** Whether a fade has done nothing, even behind the playhead: its condition was not met, or its delay is not over. */
function isWithoutEffect(fade: Fade): boolean {
  return (isConditional(fade) && !fade.cfg._isMet) || hasNotBegun(fade.cue, fade.el);
}

/** Whether only those who have played the fade know if it has fired: it has a condition. */
const isConditional = ({ cue }: Fade) => unwindsWithPlayhead(cue) && hasCondition(cue);

/** Fades by which elements look as they do, because a condition was met. */
export const conditionalLooks = (): readonly Fade[] =>
  [...fades].filter((fade) => isConditional(fade) && fade.cfg._isMet && lookOf.get(fade.target) === fade);

interface OrderedFade {
  readonly fade: Fade;
  /** World units that the playhead has yet to go; 0 or less when it is there or past it. */
  readonly ahead: number;
}

function byTarget(): Map<Drawn, OrderedFade[]> {
  const entries = new Map(cueState.cues.map((entry) => [entry.element, entry]));
  const targets = new Map<Drawn, OrderedFade[]>();
  for (const fade of fades) {
    if (!isOnScore(fade.el)) continue;
    const ordered = targets.get(fade.target) ?? [];
    targets.set(fade.target, ordered);
    ordered.push({ fade, ahead: distanceTo(fade, entries.get(fade.el)) });
  }
  for (const ordered of targets.values()) ordered.sort((one, other) => one.ahead - other.ahead);
  return targets;
}

/** World units that the playhead has yet to go to a fade; endless for one without a place. */
function distanceTo({ el, cfg }: Fade, cue: CueEntry | undefined): number {
  if (cfg.startsWithScore) return Number.NEGATIVE_INFINITY;
  if (cue) return edgesOf(cue)?.leading ?? Number.POSITIVE_INFINITY;
  const from = playedSpanOf(el)?.from;
  if (from === undefined) return Number.POSITIVE_INFINITY;
  return unitsBetween(transport.playheadX, from);
}

/**
 * Whether a hand or a button has begun the fade on an element. It goes on, and stays at its end, wherever the playhead is: a
 * jump comes to one screen while that still moves, and to another when it is over.
 */
function isOfHands(target: Drawn): boolean {
  const fade = fadeOn(target);
  return fade !== undefined && !(fades.has(fade) && unwindsWithPlayhead(fade.cue));
}

function wait(fade: Fade): void {
  const shown = fadeOn(fade.target);
  if (shown) endFade(shown);
  const opacity = waitingOpacity(fade.params);
  if (opacity !== null) showOpacity(fade.target, opacity, true);
}

/** Has an element look as if the score had been played up to here: it has not, or another fade has changed it since. */
function settle({ fade, ahead }: OrderedFade): void {
  const { target, cue, cfg } = fade;
  const isByPlayhead = unwindsWithPlayhead(cue) && !hasCondition(cue);
  if (!cfg.startsWithScore && !isByPlayhead) return;
  const shown = fadeOn(target);
  if (shown) endFade(shown);
  showSince(fade, secondsFor(-ahead));
  if (isByPlayhead) meetCue(fade);
}

/** Seconds of playing since the playhead has met the fade; 0 for one that something else has begun. */
export function secondsSince(fade: Fade): number {
  const cue = cueState.cues.find(({ element }) => element === fade.el);
  const ahead = cue ? distanceTo(fade, cue) : 0;
  return Number.isFinite(ahead) ? secondsFor(Math.max(0, -ahead)) : 0;
}

function secondsFor(worldUnits: number): number {
  const { duration, speedMultiplier } = transport;
  return (worldUnits / (referenceWidth() || 1)) * (duration / 1000 / Math.abs(speedMultiplier));
}

onRelocate(({ cause }) => {
  hasJumped = true;
  isRewound ||= cause === "rewind";
});
onCueCheck(() => {
  if (!hasJumped && !hasNew) return;
  const occasion = { all: isRewound, onlyNew: !hasJumped };
  hasJumped = false;
  isRewound = false;
  hasNew = false;
  arrangeFades(occasion);
});
