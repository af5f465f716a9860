import type { Message } from "../../common/messages.ts";
import { watchFrame } from "../core/frame.ts";
import { onMessage, send } from "../core/room.ts";
import { geometry, referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { isScoreView } from "../state/view.ts";
import { isOnCoveredGround, onRelocate } from "./relocate.ts";
import { adoptSpeed, setSpeedRule } from "./speed.ts";
import { isSpent, makeMarkerWatch, type SpeedMarker, type SpeedRampPlace, speedInForce } from "./speedMap.ts";

/** The room's word on a crossing comes within this time of the page's own. */
const SAME_CROSSING_MS = 1000;
/** Differences that nobody can hear. */
const EPSILON = 0.001;
/** World units. A rewind may also leave the playhead half a window further on. */
const AT_THE_START = 1;

const speedCueMap: SpeedMarker[] = [];
const speedRampMap: SpeedRampPlace[] = [];
const watch = makeMarkerWatch();
/** A crossing that another page has counted for all. */
let counted: { readonly marker: SpeedMarker; readonly at: number } | null = null;

/** Takes the speed markers of a drawing, by position. Those that it had before have been crossed as often. */
export function setSpeedCueMap(markers: readonly SpeedMarker[]): void {
  for (const marker of markers) {
    const before = speedCueMap.find(
      ({ element, rawId }) => element && element === marker.element && rawId === marker.rawId,
    );
    if (before) marker.applied = before.applied;
  }
  speedCueMap.splice(0, Number.POSITIVE_INFINITY, ...markers);
}

export function setSpeedRampMap(ramps: readonly SpeedRampPlace[]): void {
  speedRampMap.splice(0, Number.POSITIVE_INFINITY, ...ramps);
}

/** Lets the playhead's next place be a beginning, with no marker met on the way there. */
export function resetSpeedWatcher(): void {
  watch.forget();
}

/** The value of the speed cue in force at a place, without the project's own rate. */
export function getSpeedForPosition(x: number): number {
  return speedInForce({ markers: speedCueMap, ramps: speedRampMap }, x, geometry.scrollReversed);
}

/** Changes the speed as the playhead meets a marker, in whichever direction it travels. */
export function checkSpeedForPosition(): void {
  if (speedCueMap.length === 0 || !referenceWidth() || isOnCoveredGround()) return;
  const marker = watch.look(speedCueMap, transport.playheadX, geometry.scrollReversed);
  if (!marker || isSpent(marker)) return;
  if (marker.loop !== null) countCrossing(marker);
  const multiplier = marker.multiplier * (transport.baseSpeedMultiplier || 1);
  if (Math.abs(multiplier - transport.speedMultiplier) < EPSILON) return;
  adoptSpeed(multiplier);
  send("set_speed_multiplier", {
    multiplier,
    cueSpeed: marker.multiplier,
    baseMultiplier: transport.baseSpeedMultiplier || 1,
    source: "position_watch",
    ...(marker.loop !== null && { cue: keyOf(marker), pass: marker.applied }),
  });
}

function countCrossing(marker: SpeedMarker): void {
  const isCounted = counted?.marker === marker && performance.now() - counted.at < SAME_CROSSING_MS;
  counted = null;
  if (!isCounted) marker.applied += 1;
  console.log(`[speedWatch] ${marker.rawId}: ${marker.applied} of ${marker.loop}`);
}

/**
 * A page that turns round at another's word never reaches the marker itself: it counts the crossing all the
 * same, or the pages would disagree on which one is the last.
 */
function followCount({ cue, pass }: Message<"set_speed_multiplier">): void {
  const marker = cue && speedCueMap.find((known) => keyOf(known) === cue);
  if (!marker || !pass || pass <= marker.applied) return;
  marker.applied = pass;
  counted = { marker, at: performance.now() };
}

/** The same on every page, also for markers with equal texts. */
function keyOf(marker: SpeedMarker): string {
  return `${speedCueMap.indexOf(marker)} ${marker.rawId}`;
}

/** A score that begins anew plays its limited markers again. */
function rearm(): void {
  for (const marker of speedCueMap) marker.applied = 0;
}

setSpeedRule((x) => (speedCueMap.length + speedRampMap.length > 0 ? getSpeedForPosition(x) : null));
onRelocate(({ cause, x }) => {
  resetSpeedWatcher();
  const passed = geometry.scrollReversed ? referenceWidth() - x : x;
  if (cause === "rewind" || passed <= AT_THE_START) rearm();
});
onMessage("set_speed_multiplier", followCount);
watchFrame("speedMarkers", () => {
  if (isScoreView()) checkSpeedForPosition();
});
