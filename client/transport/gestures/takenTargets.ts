/** The page's own controls, which lie over the music. */
const CONTROLS = "#controls, #top-bar, button, input, .countdown, .vlm-anno-editor";

/** What performers press and drag in the music itself. */
const PIECES = [
  ...[".vlm-marker", ".controlxy-handle", ".controlxy-rotation-handle", ".waveform-cursor-draggable"],
  ...["[data-audio-object-id]", "[data-cue-clickable]"],
].join();

export function isControl(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(CONTROLS) !== null;
}

/** Whether it has its own use for a press, so that the score's gestures leave it alone. */
export function isTaken(target: EventTarget | null): boolean {
  return isControl(target) || (target instanceof Element && target.closest(PIECES) !== null);
}

/** Whether it belongs to what the performer reads: the score, or the page that covers it. */
export function isMusic(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("#scoreContainer, #singlePage-container") !== null;
}
