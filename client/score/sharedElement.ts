/**
 * All screens read the same drawing, and know an element by its id. Drawings made by hand may do without: there its cues
 * say which one is meant, and its place among those that say the same.
 */
export function nameForAll(element: Element): string | null {
  if (element.id && document.getElementById(element.id) === element) return element.id;
  const cues = element.getAttribute("data-velmora");
  if (!cues) return null;
  const place = withCues(cues).indexOf(element) + 1;
  return place > 1 ? `${cues}#${place}` : cues;
}

/** Null where it is not drawn, as in another part. */
export function elementOfName(name: string): Element | null {
  const [, cues = name, place = "1"] = /^(.*)#(\d+)$/s.exec(name) ?? [];
  return document.getElementById(name) ?? withCues(cues)[Number(place) - 1] ?? null;
}

function withCues(cues: string): Element[] {
  return [...document.querySelectorAll(`[data-velmora="${CSS.escape(cues)}"]`)];
}
