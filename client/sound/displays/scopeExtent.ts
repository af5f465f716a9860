import { isAuthoredExtentGroup } from "../../parser/authoredExtent.ts";
import { authoredParent } from "../../score/authoredParent.ts";

/** The composer's own line from an element to the end of its sound: its dashes run as long as that sounds. */
export interface ScopeExtent {
  /** In units of the dashes, from the first of them on. */
  setOffset(offset: number): void;
  remove(): void;
}

export const DASH_PERIOD = 12;
const DASHES = "8 4";
const WIDTH = 2.5;

/** Null where no line is drawn: the sound ends at the element's edge then. */
export function findScopeExtent(target: Element, color: string): ScopeExtent | null {
  const drawn = authoredLine(target);
  return drawn ? adopt(drawn, color) : null;
}

/** Only in a small group that holds the element and its line: in a layer, the first line would be anybody's. */
function authoredLine(target: Element): SVGElement | undefined {
  const parent = authoredParent(target);
  if (!parent || !isAuthoredExtentGroup(parent, target)) return undefined;
  return [...parent.children].find(
    (child): child is SVGElement => child !== target && /^(?:line|path)$/.test(child.localName),
  );
}

function adopt(line: SVGElement, color: string): ScopeExtent {
  const before = line.getAttribute("style");
  const given = { stroke: color, "stroke-width": WIDTH };
  const missing = Object.entries(given).filter(([name]) => {
    const written = line.style.getPropertyValue(name) || line.getAttribute(name);
    return !written || written === "none";
  });
  for (const [name, value] of missing) line.style.setProperty(name, String(value));
  line.style.strokeDasharray = DASHES;
  return {
    setOffset: (offset) => line.style.setProperty("stroke-dashoffset", offset.toFixed(1)),
    remove() {
      if (before === null) line.removeAttribute("style");
      else line.setAttribute("style", before);
    },
  };
}
