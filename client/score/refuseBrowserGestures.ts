/**
 * Wheels, fingers and long presses over the score mean the score. Left to the browser, they would scroll it away
 * from the playhead, zoom the whole page, go back in its history or open a menu in the middle of a gesture.
 */
const MOVES = ["wheel", "touchmove", "gesturestart", "gesturechange", "gestureend"];

/** Whoever writes still needs to scroll, select and paste. */
const TEXT = "input, textarea, [contenteditable], .vlm-anno-editor";

/** Once, at the start of the page: the element that shows the score stays the same from project to project. */
export function refuseBrowserGestures(): void {
  refuseMenuOfLongPress();
  const container = document.getElementById("scoreContainer");
  if (!container) return;
  for (const type of MOVES) {
    container.addEventListener(
      type,
      (event) => {
        if (isForText(event)) return;
        event.preventDefault();
        event.stopPropagation();
      },
      { passive: false },
    );
  }
  // Finding a word on the page, or the focus on an element, scrolls where nobody could.
  container.addEventListener("scroll", () => container.scrollTo(0, 0));
}

function refuseMenuOfLongPress(): void {
  let isTouch = false;
  const watch = { capture: true, passive: true };
  document.addEventListener("pointerdown", ({ pointerType }) => (isTouch = pointerType === "touch"), watch);
  document.addEventListener("contextmenu", (event) => {
    if (isTouch && !isForText(event)) event.preventDefault();
  });
}

function isForText({ target }: Event): boolean {
  return target instanceof Element && target.closest(TEXT) !== null;
}
