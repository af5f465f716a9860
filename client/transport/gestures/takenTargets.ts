import { keepsPresses } from "../../ui/ownPresses.ts";

/** The page's own controls, which lie over the music. */
const CONTROLS = "#controls, #top-bar, button, input, .countdown, .vlm-anno-editor";

/** Audio objects: their presses are watched where they are edited, whatever covers them. */
const PIECES = "[data-audio-object-id]";

export function isControl(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(CONTROLS) !== null;
}

/** Whether the target has its own use for a press, so that the score's gestures leave it alone. */
export function isTaken(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  return isControl(target) || keepsPresses(target) || target.closest(PIECES) !== null;
}

/** Performers' notes: a drag that begins on one takes the score along, and a tap does nothing. */
const WRITTEN = ".vlm-anno-pin";

export function ignoresTaps(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(WRITTEN) !== null;
}

/** Whether the target belongs to what the performer reads: the score, or the page that covers it. */
export function isMusic(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("#scoreContainer, #singlePage-container") !== null;
}
