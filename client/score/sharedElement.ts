/**
 * All screens read the same drawing. An element is known on each of them by its id and its cues, and among those alike
 * by its place.
 */
export interface ElementName {
  readonly id: string;
  readonly cues: string;
  readonly place: number;
}

export function nameForAll(element: Element): ElementName {
  const { id } = element;
  const cues = element.getAttribute("data-velmora") ?? "";
  return { id, cues, place: alike(id, cues).indexOf(element) };
}

/** Null where it is not drawn, as in another part. */
export function elementOf({ id, cues, place }: ElementName): Element | null {
  return alike(id, cues)[place] ?? null;
}

function alike(id: string, cues: string): Element[] {
  const named = cues ? `[data-velmora="${CSS.escape(cues)}"]` : `#${CSS.escape(id)}`;
  return id || cues ? [...document.querySelectorAll(named)].filter((element) => element.id === id) : [];
}
