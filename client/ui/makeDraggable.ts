import { makeScope } from "../core/scope.ts";
import { followPointer } from "./drag.ts";

/** Parts of a floating element that have their own use for a press. */
const FIELDS = "input, textarea, select, button";

/** Lets a floating element be moved by a part of it. It goes wherever it is drawn, also over the window's edge. */
export function makeDraggable(
  floating: HTMLElement,
  handle: HTMLElement = floating,
  letGo: () => void = () => {},
): void {
  handle.classList.add("drag-handle");
  handle.addEventListener("pointerdown", (press) => {
    if (!press.isPrimary || hasOwnUse(press)) return;
    standByLeftAndTop(floating);
    // Without transforms: these go along.
    const from = { x: floating.offsetLeft - press.clientX, y: floating.offsetTop - press.clientY };
    handle.style.cursor = "grabbing";
    const drag = makeScope();
    followPointer(press, drag, {
      move({ clientX, clientY }) {
        floating.style.left = `${from.x + clientX}px`;
        floating.style.top = `${from.y + clientY}px`;
      },
      end() {
        handle.style.cursor = "grab";
        letGo();
      },
    });
    // A second finger lets go.
    addEventListener("pointerdown", drag.dispose, { capture: true, signal: drag.signal });
  });
  // The focus stays where it is, and no text is selected.
  handle.addEventListener("mousedown", (event) => {
    if (!hasOwnUse(event)) event.preventDefault();
  });
}

function hasOwnUse({ target }: Event): boolean {
  return target instanceof Element && target.matches(FIELDS);
}

/** Frees the element from whatever a style sheet has it hang on, such as both sides of a phone: it would be pulled wide. */
function standByLeftAndTop(floating: HTMLElement): void {
  const { style, offsetLeft, offsetTop, offsetWidth } = floating;
  Object.assign(style, { left: `${offsetLeft}px`, top: `${offsetTop}px`, right: "auto", bottom: "auto" });
  if (floating.offsetWidth !== offsetWidth) style.width = `${offsetWidth}px`;
}
