import { NAMES_BESIDE_ID } from "../../common/drawing/namesBesideId.ts";
import { isCueId } from "../parser/kinds/cueWords.ts";
import { plainId } from "../parser/speltNames.ts";
import { elementNear, findNear } from "./elementNear.ts";

const WRITTEN = ["inkscape:label", ...NAMES_BESIDE_ID] as const;

/** What the composer has called an element in the drawing program. */
export function drawnNameOf(element: Element): string {
  return WRITTEN.map((name) => element.getAttribute(name)).find(Boolean) ?? plainId(element.id);
}

/** What people see, by the names of the drawing's elements. */
const KINDS: Readonly<Record<string, string>> = {
  circle: "circle",
  ellipse: "ellipse",
  rect: "rectangle",
  line: "line",
  path: "shape",
  polyline: "shape",
  polygon: "shape",
  g: "group",
  text: "text",
  tspan: "text",
  image: "picture",
};

export function kindOf({ localName }: Element): string {
  return KINDS[localName] ?? "element";
}

/** An element's name for people; empty when nobody has given it any. Some composers write the cue itself in its place. */
export function nameForPeople(element: Element): string {
  const name = drawnNameOf(element).replace(ADDED, "");
  return isCueId(name) || MADE_UP.test(name) ? "" : name;
}

/** The ending that an id gets where another drawing had the same before. */
const ADDED = /__[a-z0-9]+$/;
/** An id that an element gets with its first cue. */
const MADE_UP = /^vlm-\w{6}$/;

/** An element as a sentence speaks of it: the circle “Boje (1)”, or a circle. */
export function inWords(element: Element): string {
  const [kind, name] = [kindOf(element), nameForPeople(element)];
  if (name) return `the ${kind} “${name}”`;
  return `${/^[aeiou]/.test(kind) ? "an" : "a"} ${kind}`;
}

/** The element of an id, else the one that its drawing program shows under that name. */
export function shapeNamed(from: Element | null, name: string): Element | null {
  return elementNear(from, name) ?? (from && findNear(from, (within) => drawnAs(within, name)));
}

/** The element that its drawing program shows under a name. For names that are nobody's id. */
export function drawnAs(within: Element | null | undefined, name: string): Element | null {
  if (!within || !name) return null;
  const coded = name.replaceAll(/[^\w.-]|_/g, (sign) =>
    sign === " " ? "_" : `_x${sign.charCodeAt(0).toString(16).toUpperCase()}_`,
  );
  const value = `"${CSS.escape(name)}"`;
  return within.querySelector(
    `#${CSS.escape(coded)}, [*|label=${value}], [*|id=${value}], [data-name=${value}]`,
  );
}
