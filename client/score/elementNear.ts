/** The element of an id, first in the drawing that refers to it: a page may use the ids of the score. */
export function elementNear(from: Element | null, id: string): Element | null {
  if (!id) return null;
  const selector = `#${CSS.escape(id)}`;
  return from?.closest("svg")?.querySelector(selector) ?? document.querySelector(selector);
}
