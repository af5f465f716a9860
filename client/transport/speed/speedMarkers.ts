import type { Message } from "../../../common/messages.ts";
import { watchFrame } from "../../core/frame.ts";
import { onMessage } from "../../core/room.ts";
import { onProject } from "../../state/followedProject.ts";
import { geometry, referenceWidth } from "../../state/geometry.ts";
import { firstEdge, unitsBetween } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { isScoreView } from "../../state/view.ts";
import { hasPlayedHere, isCorrection, onRelocate } from "../jumps/relocate.ts";
import { onRoomPasses } from "../room/roomPasses.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { adoptTempo, changeSpeed, followRoomSpeed, setSpeedRule } from "./speed.ts";
import { isSpent, makeMarkerWatch, type SpeedMarker, type SpeedRampPlace, speedInForce } from "./speedMap.ts";

/** The room's word on a crossing comes within so many seconds of the page's own. */
const SAME_CROSSING = 1;
/** Seconds that a frame counts for at most: a page that is busy has yet to see what it has heard of. */
const LONGEST_FRAME = 0.1;
/** Differences that nobody can hear. */
const EPSILON = 0.001;
/** Within so many world units of its first edge, the score begins anew. */
const AT_THE_START = 1;

const speedCueMap: SpeedMarker[] = [];
const speedRampMap: SpeedRampPlace[] = [];
const watch = makeMarkerWatch();
/** The last crossing that this page has made or heard of. It may still be about to make it, or on its way back. */
let last: { readonly cue: string; age: number } | null = null;
/** How often the room has crossed each marker, by its key, also while there is no drawing. */
const passes = new Map<string, number>();

/** Takes the speed markers of a drawing, by position. Those that it had before have been crossed as often. */
export function setSpeedCueMap(markers: readonly SpeedMarker[]): void {
  for (const marker of markers) {
    const before = speedCueMap.find(
      ({ element, rawId }) => element && element === marker.element && rawId === marker.rawId,
    );
    if (before) marker.applied = before.applied;
  }
  speedCueMap.splice(0, Number.POSITIVE_INFINITY, ...markers);
  for (const marker of speedCueMap) marker.applied = passes.get(keyOf(marker)) ?? 0;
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
function checkSpeedForPosition(): void {
  if (speedCueMap.length === 0 || !referenceWidth() || hasPlayedHere()) return;
  const marker = watch.look(speedCueMap, transport.playheadX, geometry.scrollReversed);
  if (!marker || isSpent(marker)) return;
  const cue = keyOf(marker);
  if (last?.cue === cue && last.age < SAME_CROSSING) return;
  const multiplier = marker.multiplier * (transport.baseSpeedMultiplier || 1);
  // One that changes nothing only counts where their number is limited.
  if (marker.loop === null && Math.abs(multiplier - transport.speedMultiplier) < EPSILON) return;
  count(cue, marker.applied + 1);
  changeSpeed(multiplier);
  tellRoom("set_speed_multiplier", {
    multiplier,
    cueSpeed: marker.multiplier,
    baseMultiplier: transport.baseSpeedMultiplier || 1,
    source: "position_watch",
    cue,
    pass: marker.applied,
  });
}

function count(cue: string, pass: number): void {
  last = { cue, age: 0 };
  passes.set(cue, pass);
  const marker = speedCueMap.find((known) => keyOf(known) === cue);
  if (!marker) return;
  marker.applied = pass;
  if (marker.loop !== null) console.log(`[speedWatch] ${marker.rawId}: ${pass} of ${marker.loop}`);
}

/**
 * Takes the speed that another page has told the room at a marker. Where the music turns round there, this page never
 * reaches the marker itself. It counts the crossing all the same, or pages would disagree on which one is the last. When
 * it has counted that one already, the message comes late, and the room may have turned again.
 */
function followSpeed({ multiplier, tempo, cue, pass, passage }: Message<"set_speed_multiplier">): void {
  if (tempo) adoptTempo(tempo);
  if (cue && pass) {
    if (pass <= (passes.get(cue) ?? 0)) return;
    count(cue, pass);
  }
  // Taken exactly: at a tenth more or less, a page would be pulled back to the room all the time.
  followRoomSpeed(multiplier, passage);
}

/** Names a marker alike on every page, also among markers with equal texts. */
function keyOf(marker: SpeedMarker): string {
  return `${speedCueMap.indexOf(marker)} ${marker.rawId}`;
}

/** A score that begins anew plays its limited markers again. */
function rearm(): void {
  passes.clear();
  for (const marker of speedCueMap) marker.applied = 0;
}

setSpeedRule((x) => (speedCueMap.length + speedRampMap.length > 0 ? getSpeedForPosition(x) : null));
onRelocate(({ cause, x }) => {
  resetSpeedWatcher();
  if (isCorrection(cause)) return;
  last = null;
  if (cause === "rewind" || unitsBetween(firstEdge(), x) <= AT_THE_START) rearm();
});
onMessage("set_speed_multiplier", followSpeed);
// Until the next drawing is here, its room may play already.
onProject("another", () => {
  setSpeedCueMap([]);
  setSpeedRampMap([]);
  rearm();
});
onRoomPasses(
  ({ speedPasses = {} }) => {
    rearm();
    for (const [cue, pass] of Object.entries(speedPasses)) count(cue, pass);
    last = null;
  },
  () => {
    for (const [cue, pass] of passes) {
      tellRoom("set_speed_multiplier", { multiplier: transport.speedMultiplier, cue, pass });
    }
  },
);
watchFrame("speedMarkers", ({ dt }) => {
  if (!isScoreView()) return;
  if (last && speedCueMap.length > 0) last.age += Math.min(dt, LONGEST_FRAME);
  checkSpeedForPosition();
});
