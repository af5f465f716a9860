export type Drawn = SVGElement | HTMLElement;

/** The inline opacity that the drawing has given each element. */
const drawn = new WeakMap<Drawn, string>();

/** Sets an opacity. An element that waits for its cue is not brought into sight by other styles. */
export function showOpacity(element: Drawn, opacity: number, isWaiting = false): void {
  if (!drawn.has(element)) drawn.set(element, element.style.opacity);
  element.style.setProperty("opacity", String(opacity), isWaiting ? "important" : "");
}

/** The element stands again as it was drawn. */
export function restoreOpacity(element: Drawn): void {
  const opacity = drawn.get(element);
  if (opacity === undefined) return;
  drawn.delete(element);
  element.style.setProperty("opacity", opacity);
}
