import { noteSkip } from "../core/answerRoom.ts";
import { type FrameTime, holdFramesWhile, watchFrame } from "../core/frame.ts";
import { publishState } from "../core/pageGlobals.ts";
import { stayAwake } from "../core/stillness.ts";
import { geometry, referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { adoptRoomPosition, movePlayhead, onRelocate, relocate } from "./jumps/relocate.ts";
import { echoGuard } from "./room/echoGuard.ts";
import { isElsewhere, makeUpForDrift } from "./room/makeUpForDrift.ts";
import { roomPosition } from "./room/roomClock.ts";
import { endsSleep, isWaking } from "./waking.ts";

/** Beyond this share of the score, a page is not a little late but somewhere else. */
const TELEPORT_SHARE = 0.02;
let isCatchingUp = false;
/** Score time for which the page has waited for the room's word since it woke. */
let waited = 0;

/** Lets the next step go to where the room is. So does the first one after a standstill. */
export function catchUp(): void {
  isCatchingUp = true;
}

/** Moves the playhead on by one frame, and gently toward where the room is. */
function advance({ now, dt }: FrameTime): void {
  if (transport.isPlaying) stayAwake();
  const width = referenceWidth();
  isCatchingUp ||= dt === 0 || transport._isTeleporting;
  if (!transport.isPlaying) waited = 0;
  if (!transport.isPlaying || transport._isTeleporting || dt <= 0 || !width || !transport.duration) return;
  const unitsPerMs = width / transport.duration;
  const stepMs = dt * 1000 * (transport.speedMultiplier || 1);
  const after = (ms: number) => transport.playheadX + (geometry.scrollReversed ? -ms : ms) * unitsPerMs;
  const x = after(stepMs);

  if (endsSleep(dt, now)) {
    // What lies on the way has sounded elsewhere long ago. This place is a guess, until the room speaks.
    catchUp();
    relocate({ x: roomPosition(now) ?? x, cause: "room clock" });
    return;
  }
  if (isWaking(now)) {
    noteSkip();
    waited += stepMs;
    return;
  }
  const late = waited;
  waited = 0;

  const target = echoGuard.isUp() ? null : roomPosition(now);
  if (target === null) {
    // The line has died in the sleep. The others have played on meanwhile.
    if (late !== 0) relocate({ x: after(late + stepMs), cause: "room clock" });
    else movePlayhead(x);
    return;
  }
  if (isCatchingUp) {
    isCatchingUp = false;
    adoptRoomPosition(target, "room clock");
    return;
  }
  const drift = target - Math.min(Math.max(x, 0), width);
  if (isElsewhere(drift / unitsPerMs, TELEPORT_SHARE, transport.duration)) {
    const { from } = relocate({ x: target, cause: "room clock" });
    console.log(`[RAF] TELEPORT: drift=${drift.toFixed(1)}px, ${from.toFixed(1)} -> ${target.toFixed(1)}`);
    return;
  }
  movePlayhead(x + makeUpForDrift(drift / unitsPerMs, stepMs, dt) * unitsPerMs);
}

onRelocate(() => {
  waited = 0;
});
holdFramesWhile(() => transport.isSeeking);
watchFrame("advance", advance);
publishState({ pixelsPerSecond: { get: () => (referenceWidth() / transport.duration) * 1000 } });
