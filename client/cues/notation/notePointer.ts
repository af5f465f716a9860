import { DRAGGABLE } from "../../score/dragToken.ts";
import { areNotesInHand } from "./edit/editMode.ts";
import { notationAround } from "./hosts.ts";
import { type ArmedNote, fireNote, noteAt } from "./notes.ts";

/**
 * A press plays a note at once: no click comes when the finger drifts, or when something above the score takes
 * it. The click that follows a press plays nothing; one that comes alone does.
 */
const pressing = new Set<number>();
const answeredClicks = new WeakSet<Event>();

document.addEventListener(
  "pointerdown",
  (event) => {
    if (event.button > 0 || areNotesInHand()) return;
    const note = noteAt(event.target);
    if (!note?.answersClicks || isDragged(note)) return;
    // Never stopped here: the score's own listeners keep the page from panning under the finger.
    fireNote(note, "click");
    pressing.add(event.pointerId);
  },
  { capture: true },
);

document.addEventListener(
  "click",
  (event) => {
    if (pressing.size > 0) answeredClicks.add(event);
    pressing.clear();
  },
  { capture: true },
);

document.addEventListener("pointercancel", (event) => pressing.delete(event.pointerId), { capture: true });

/** Whether a press may be the beginning of a drag: such a note waits for the click. */
function isDragged({ element }: ArmedNote): boolean {
  return Boolean(notationAround(element)?.host.closest(`[${DRAGGABLE}]`));
}

export function listenForClicks(note: ArmedNote): void {
  note.element.addEventListener("click", (event) => {
    if (areNotesInHand() || answeredClicks.has(event)) return;
    event.stopPropagation();
    fireNote(note, "click");
  });
}
