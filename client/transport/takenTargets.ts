/** These have their own use for a pointer, and the score's gestures leave them to it. */
const TAKEN = [
  ...["#controls", "#top-bar", "button", "input", ".vlm-anno-editor", ".vlm-marker"],
  ...[".controlxy-handle", ".controlxy-rotation-handle", ".waveform-cursor-draggable"],
  ...["[data-audio-object-id]", "[data-cue-clickable]"],
].join();

export function isTaken(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(TAKEN) !== null;
}

/** Whether it belongs to what the performer reads: the score, or the page that covers it. */
export function isMusic(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("#scoreContainer, #singlePage-container") !== null;
}
