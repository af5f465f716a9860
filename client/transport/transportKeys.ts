import { isTypingInInput, modes } from "../state/modes.ts";
import { forward, rewind, togglePlay } from "./playback.ts";
import { holdPlayhead, letGo } from "./seek.ts";
import { adjustSpeed } from "./speedControls.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "./transportNav.ts";

/** Keys that move the playhead: they rest while the transport is locked, and the page never scrolls by them. */
const MOVES: Readonly<Record<string, () => void>> = {
  " ": togglePlay,
  ArrowLeft: () => seekBy(rewind),
  ArrowRight: () => seekBy(forward),
  ArrowUp: jumpToNextRehearsalMark,
  ArrowDown: jumpToPreviousRehearsalMark,
};
const SPEEDS: Readonly<Record<string, number>> = { "+": 0.1, "=": 0.1, "-": -0.1 };

export function watchTransportKeys(): void {
  document.addEventListener("keydown", press);
}

function press(event: KeyboardEvent): void {
  if (isMeantForOthers(event)) return;
  const speed = SPEEDS[event.key];
  if (speed !== undefined) adjustSpeed(speed);
  const move = MOVES[event.key];
  if (!move || modes.transportControlsDisabled) return;
  event.preventDefault();
  if (event.key !== " " || !event.repeat) move();
}

function isMeantForOthers(event: KeyboardEvent): boolean {
  // The browser has keys of its own with these, such as its zoom.
  if (event.ctrlKey || event.metaKey || event.altKey || event.defaultPrevented) return true;
  if (isTypingInInput()) return true;
  const { target } = event;
  if (!(target instanceof Element)) return false;
  // Who walks the page with Tab presses its buttons with Space; after a click, Space is the transport's.
  const pressesButton = event.key === " " && target.matches("button:focus-visible, summary, select");
  return pressesButton || target.closest('[role="dialog"]') !== null;
}

/** A key that is held down repeats its step; the page plays on when it has come to rest. */
function seekBy(step: () => void): void {
  holdPlayhead("key");
  step();
  letGo("key");
}
