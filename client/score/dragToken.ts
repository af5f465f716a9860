import { cuesIn, writtenUid } from "../parser/cueId.ts";
import { renameReferences } from "./drawing/references.ts";

/** Marks an element that can be dragged; its value is the uid that the drag was given, or empty. */
export const DRAGGABLE = "data-velmora-drag";

/** Marks one that is dragged by an area laid over it, such as a panel whose inside has gaps. */
export const DRAG_AREA = "data-velmora-drag-area";

const DRAG = /^(?:cue:)?drag\s*\(/i;
const WITH_AREA = /\bdrag-(?:html|click)\s*:\s*(?:1|true)\b/i;

/**
 * Takes `drag(…)` out of the cue texts under the root and marks their elements instead, so that the scans meet
 * nothing but cues. A text in an id goes too: the element then gets a plain id, the same on every screen.
 */
export function takeDragTokens(root: Element): void {
  const taken = new Set(Array.from(root.querySelectorAll("[id]"), ({ id }) => id));
  const renamed: [string, string][] = [];
  for (const element of root.querySelectorAll('[data-velmora*="drag" i], [id*="drag" i]')) {
    const written = element.getAttribute("data-velmora");
    if (WITH_AREA.test(written || element.id)) {
      element.setAttribute(DRAG_AREA, "");
      // Such a cue stays: it is draggable without a `drag()`.
      element.setAttribute(DRAGGABLE, "");
    }
    const cues = cuesIn(written || element.id);
    const drag = cues.find(isDragToken);
    if (!drag) continue;
    const others = withoutDragTokens(written || element.id);
    if (others) element.setAttribute("data-velmora", others);
    else element.removeAttribute("data-velmora");

    const uid = writtenUid(drag) ?? "";
    element.setAttribute(DRAGGABLE, uid);
    if (element.id && written) continue;
    if (element.id) element.setAttribute("data-velmora-diskid", element.id);
    const id = freeId(`drag-${uid || "object"}`, taken);
    renamed.push([element.id, id]);
    element.id = id;
  }
  renameReferences(root, renamed);
}

/** Whether a single cue is a `drag(…)`, which the reader of cues does not know. */
export function isDragToken(cue: string): boolean {
  return DRAG.test(cue);
}

export function withoutDragTokens(text: string): string {
  const cues = cuesIn(text);
  return cues.some(isDragToken) ? cues.filter((cue) => !isDragToken(cue)).join(" ") : text;
}

export function freeId(base: string, taken: Set<string>): string {
  let id = base;
  for (let count = 2; taken.has(id); count++) id = `${base}-${count}`;
  taken.add(id);
  return id;
}
