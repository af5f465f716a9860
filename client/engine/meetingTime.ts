import { scoreTimeAt } from "../../common/scoreTime.ts";
import { happening } from "../core/happening.ts";
import { playedSpanOf } from "../score/worldCoords.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { scoreSpan } from "../transport/jumps/relocate.ts";
import { roomReaches } from "../transport/room/roomClock.ts";
import { roomTimeOf } from "../transport/room/roomNow.ts";
import { dueAt } from "../transport/room/tellRoom.ts";
import { edgesOf } from "./cueEdges.ts";
import { meetingPlaceOf } from "./cuePlaces.ts";

/** The score time at which the playhead meets the element; undefined for what it never meets. */
export function scoreTimeOf(element: Element): number | undefined {
  const entry = cueState.cues.find((cue) => cue.element === element);
  const x = (entry && meetingPlaceOf(entry)) ?? playedSpanOf(element)?.from;
  return x === undefined ? undefined : scoreTimeAt(x, scoreSpan());
}

/**
 * The score time at which the playhead has met the element whose cue fires now. Null when its cue has waited since, or
 * was met backwards: where the room is by now says nothing about that.
 */
export function metPlaceOf(element: Element): number | null {
  const { event } = happening();
  const isMetNow = event !== null && event.step === undefined && transport.speedMultiplier > 0;
  return isMetNow ? (scoreTimeOf(element) ?? null) : null;
}

/** In ms. A page that is further from the room has met the element by itself, at another time. */
const IN_STEP_MS = 300;
/** In ms. A page that has stalled plays this much behind the room at most. */
const LAGGING_MS = 3000;

/**
 * When the room meets the element whose cue fires in this frame, in ms of the page's clock: each page notices it in a
 * frame of its own, a little late or early. Null when something else fires it, or there is no room to go by.
 */
export function meetingTimeOf(element: Element): number | null {
  return roomMeets(element, IN_STEP_MS);
}

/**
 * The moment by which pages recognise a cue that all of them meet, in ms of the room's clock: one that lags behind names the
 * same. For what no playhead fires it is the present.
 */
export function sharedMomentOf(element: Element | null): number {
  const met = element && roomMeets(element, LAGGING_MS);
  return met === null ? dueAt() : roomTimeOf(met);
}

/** Seconds that the playhead takes from where it enters a region to where it stands in it now. */
export function secondsInside(entry: CueEntry): number {
  const { speedMultiplier, duration } = transport;
  const { leading, trailing } = edgesOf(entry) ?? { leading: 0, trailing: 0 };
  const distance = speedMultiplier < 0 ? trailing : -leading;
  return (distance * duration) / (referenceWidth() || 1) / Math.abs(speedMultiplier) / 1000;
}

function roomMeets(element: Element, withinMs: number): number | null {
  const scoreMs = transport.isPlaying ? scoreTimeOf(element) : undefined;
  const reached = scoreMs === undefined ? null : roomReaches(scoreMs);
  return reached !== null && Math.abs(performance.now() - reached) < withinMs ? reached : null;
}
