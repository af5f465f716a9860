import { elementNear } from "./elementNear.ts";

/** Beside the id, since not every sign of a name may stand in one. */
const WRITTEN = ["inkscape:label", "serif:id", "data-name"] as const;

/** What the composer has called an element in the drawing program. */
export function drawnNameOf(element: Element): string {
  return WRITTEN.map((name) => element.getAttribute(name)).find(Boolean) ?? plainId(element.id);
}

/** Illustrator writes `my_line` as `my_x5F_line`. */
export function plainId(id: string): string {
  return id.replaceAll(/_x([\dA-F]{2,4})_/g, (_, code) => String.fromCharCode(Number(`0x${code}`)));
}

/** The element of an id, else the one that its drawing program shows under that name. */
export function shapeNamed(from: Element | null, name: string): Element | null {
  return elementNear(from, name) ?? drawnAs(from?.closest("svg"), name);
}

/** For names that are nobody's id. */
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
