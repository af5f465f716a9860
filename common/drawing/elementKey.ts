import type { Drawing, DrawnElement } from "./drawing.ts";

/** Names an element of a drawing: by its id, with a number where an earlier element has the same. */
export function elementKey(drawing: Drawing, element: DrawnElement, place: number, file: string): string {
  const { id } = element.attributes;
  if (!id) return idForNameless(drawing, element, place, file);
  const before = drawing.byId.get(id)?.indexOf(element) ?? 0;
  return before > 0 ? `${id} ${before + 1}` : id;
}

/**
 * The id that an element without one gets with its first edit. It is the same at each reading, so that what belongs to
 * the element is found again before that edit, and in an older state of the drawing.
 */
function idForNameless(
  { text, byId }: Drawing,
  { start, tagEnd }: DrawnElement,
  place: number,
  file: string,
): string {
  const looks = file + text.slice(start, tagEnd);
  let hash = place;
  for (let index = 0; index < looks.length; index++)
    hash = (Math.imul(hash, 31) + looks.charCodeAt(index)) >>> 0;
  for (; ; hash++) {
    const id = `vlm-${(hash % 36 ** 6).toString(36).padStart(6, "0")}`;
    if (!byId.has(id)) return id;
  }
}
