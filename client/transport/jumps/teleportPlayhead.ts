import { publish } from "../../core/pageGlobals.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { skipFrames } from "../silentFrames.ts";
import { movePlayhead, relocate } from "./relocate.ts";

export interface TeleportOptions {
  /** Coming frames in which no cue is checked. */
  readonly skipFrames?: number;
  /** False to play on from there: what sounds goes on, and the cues on the way fire late. */
  readonly resetTracking?: boolean;
}

export interface Teleport {
  readonly oldX: number;
  readonly newX: number;
  readonly distance: number;
}

/** Takes this page's playhead elsewhere, as a project script asks. No cue on the way fires. */
export function teleportPlayhead(
  x: number,
  elapsedTime: number | null = null,
  { skipFrames: skipped = 5, resetTracking = true }: TeleportOptions = {},
): Teleport {
  const oldX = transport.playheadX;
  if (resetTracking) relocate({ x, cause: "script" });
  else movePlayhead(x);
  if (elapsedTime !== null) transport.elapsedTime = elapsedTime;
  skipFrames(Math.max(transport._skipTriggerFrame, skipped));
  const newX = transport.playheadX;
  const distance = Math.abs(newX - oldX);
  console.log(`[TELEPORT] Jumped ${distance.toFixed(1)}px: ${oldX.toFixed(1)} → ${newX.toFixed(1)}`);
  return { oldX, newX, distance };
}

publish({ teleportPlayhead });
