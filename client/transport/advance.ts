import { type FrameTime, holdFramesWhile, watchFrame } from "../core/frame.ts";
import { publishState } from "../core/pageGlobals.ts";
import { geometry, referenceWidth } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { echoGuard } from "./echoGuard.ts";
import { adoptRoomPosition, movePlayhead, relocate } from "./relocate.ts";
import { roomPosition } from "./roomClock.ts";

/** Beyond this share of the score, a page is not a little late but somewhere else. */
const TELEPORT_SHARE = 0.02;
/** Drift that nobody can hear, in ms of score time. */
const UNHEARD_MS = 2;
/** Share of the drift that is made good in a second. */
const CORRECTION_RATE = 0.5;

/** The page has stood still while the room played: when it moves again, it makes up for that at once. */
let isCatchingUp = false;

/** Moves the playhead on by one frame, and gently toward where the room is. */
function advance({ now, dt }: FrameTime): void {
  const width = referenceWidth();
  isCatchingUp ||= dt === 0;
  if (!transport.isPlaying || dt <= 0 || !width || !transport.duration) return;
  const unitsPerMs = width / transport.duration;
  const direction = geometry.scrollReversed ? -1 : 1;
  const x = transport.playheadX + direction * dt * 1000 * (transport.speedMultiplier || 1) * unitsPerMs;

  const target = echoGuard.isUp() ? null : roomPosition(now);
  if (isCatchingUp && target !== null) {
    isCatchingUp = false;
    adoptRoomPosition(target, "room clock");
    return;
  }
  const drift = target === null ? 0 : target - Math.min(Math.max(x, 0), width);
  if (target !== null && Math.abs(drift) > width * TELEPORT_SHARE) {
    const { from } = relocate({ x: target, cause: "room clock" });
    console.log(`[RAF] TELEPORT: drift=${drift.toFixed(1)}px, ${from.toFixed(1)} -> ${target.toFixed(1)}`);
    return;
  }
  const unheard = Math.abs(drift) <= UNHEARD_MS * unitsPerMs;
  movePlayhead(x + (unheard ? 0 : drift * Math.min(1, CORRECTION_RATE * dt)));
}

holdFramesWhile(() => transport.isSeeking);
watchFrame("advance", advance);
publishState({ pixelsPerSecond: { get: () => (referenceWidth() / transport.duration) * 1000 } });
