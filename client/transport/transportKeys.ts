import { modes } from "../state/modes.ts";
import { isMusicOpen } from "../state/openMusic.ts";
import { isPageKey } from "../ui/pageKeys.ts";
import { holdPlayhead, letGo } from "./jumps/seek.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "./jumps/transportNav.ts";
import { forward, rewind } from "./playback.ts";
import { adjustSpeed } from "./speed/speedControls.ts";

/** Keys that move the playhead: they rest while the transport is locked, and the page never scrolls by them. */
const MOVES: Readonly<Record<string, () => void>> = {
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
  // The browser has keys of its own with these, such as its zoom.
  if (event.ctrlKey || event.metaKey || event.altKey || !isPageKey(event) || !isMusicOpen()) return;
  const speed = SPEEDS[event.key];
  if (speed !== undefined) adjustSpeed(speed);
  const move = MOVES[event.key];
  if (!move || modes.transportControlsDisabled) return;
  event.preventDefault();
  move();
}

/** A key that is held down repeats its step; the page plays on when it has come to rest. */
function seekBy(step: () => void): void {
  holdPlayhead("key");
  step();
  letGo("key");
}
