const FLASH_MS = 220;

/**
 * Colours alone: a filter on a part of the score would make the browser repaint the whole drawing. Outlines are
 * filled shapes, so their fill changes with the stroke.
 */
const STYLE = `
  .notation-note-fired text, .notation-note-fired path { fill: #ff3b00 !important; }
  .notation-note-fired ellipse, .notation-note-fired path { stroke: #ff3b00 !important; }`;

const ends = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/** Lights up a notehead for a moment, counted from its last fire. */
export function flashNote(note: Element): void {
  addStyle();
  note.classList.add("notation-note-fired");
  clearTimeout(ends.get(note));
  ends.set(
    note,
    setTimeout(() => note.classList.remove("notation-note-fired"), FLASH_MS),
  );
}

function addStyle(): void {
  const id = "velmora-notation-fire-css";
  if (document.getElementById(id)) return;
  const style = document.createElement("style");
  style.id = id;
  style.textContent = STYLE;
  document.head.append(style);
}
