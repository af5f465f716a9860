import { publish } from "../../core/pageGlobals.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { tellRoom } from "../room/tellRoom.ts";

/** Factor of the speed cue in force at a position; null for a score that has none. */
let cueFactorAt: (x: number) => number | null = () => null;

/** Lets the score's speed cues say how fast each of its places is played. */
export function setSpeedRule(rule: (x: number) => number | null): void {
  cueFactorAt = rule;
}

/** The rate that belongs to a position: its speed cue times the project's own rate. */
export function speedAt(x: number): number {
  return (cueFactorAt(x) ?? 1) * (transport.baseSpeedMultiplier || 1);
}

/** Takes up the speed of the place to which this page has moved the room. */
export function updateSpeedFromPosition(): void {
  // Without speed cues, a jump leaves the rate that a performer has chosen.
  if (cueFactorAt(transport.playheadX) === null) return;
  adoptSpeed(speedAt(transport.playheadX));
  tellRoom("set_speed_multiplier", { multiplier: transport.speedMultiplier, source: "seek_update" });
}

/** The project's own rate. */
export function setBaseSpeed(multiplier: number): void {
  transport.baseSpeedMultiplier = multiplier;
}

/** Takes a rate for this page alone. */
export function adoptSpeed(multiplier: number): void {
  if (!Number.isFinite(multiplier) || multiplier === 0) return;
  transport.speedMultiplier = multiplier;
  updateSpeedDisplay();
}

function updateSpeedDisplay(): void {
  const display = document.getElementById("speedDisplay");
  const speed = transport.speedMultiplier;
  // A score that creeps must not be said to stand.
  if (display) display.textContent = `${Math.abs(speed) < 0.05 ? speed.toPrecision(1) : speed.toFixed(1)}x`;
}

publish({ updateSpeedDisplay });
