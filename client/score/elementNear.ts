/** A block of a drawing, or a copy of one: its shapes have the same ids as those of the other copies. */
const BLOCK = '[id^="reuse("]';

/** What `find` finds first: in the blocks around an element from the innermost on, then in its drawing. */
export function findNear(from: Element, find: (within: Element) => Element | null): Element | null {
  for (let block = from.closest(BLOCK); block; block = block.parentElement?.closest(BLOCK) ?? null) {
    const found = find(block);
    if (found) return found;
  }
  const drawing = from.closest("svg");
  return drawing && find(drawing);
}

/** The element of an id, first near the one that refers to it: a page may use the ids of the score. */
export function elementNear(from: Element | null, id: string): Element | null {
  if (!id) return null;
  const selector = `#${CSS.escape(id)}`;
  return (
    (from && findNear(from, (within) => within.querySelector(selector))) ?? document.querySelector(selector)
  );
}
