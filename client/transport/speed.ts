import { publish } from "../core/pageGlobals.ts";
import { onMessage } from "../core/room.ts";
import { transport } from "../state/transport.ts";

/** Factor of the speed cue in force at a position; 1 until speed cues are there to tell. */
let cueFactorAt: (x: number) => number = () => 1;

/** Lets the score's speed cues say how fast each of its places is played. */
export function setSpeedRule(rule: (x: number) => number): void {
  cueFactorAt = rule;
}

/** The rate that belongs to a position: its speed cue times the project's own rate. */
export function speedAt(x: number): number {
  return cueFactorAt(x) * (transport.baseSpeedMultiplier || 1);
}

/** Takes a rate for this page alone. */
export function adoptSpeed(multiplier: number): void {
  if (!Number.isFinite(multiplier) || multiplier === 0) return;
  transport.speedMultiplier = multiplier;
  updateSpeedDisplay();
}

export function updateSpeedDisplay(): void {
  const display = document.getElementById("speedDisplay");
  if (display) display.textContent = `${transport.speedMultiplier.toFixed(1)}x`;
}

/** A tenth is as fine as the room speaks of rates; the slowest is a tenth, never a standstill. */
export function roundSpeed(multiplier: number): number {
  return Math.round(multiplier * 10) / 10 || Math.sign(multiplier) / 10;
}

onMessage("set_speed_multiplier", ({ multiplier }) => adoptSpeed(roundSpeed(multiplier)));
publish({ updateSpeedDisplay });
