import { isAuthoredExtentGroup } from "../../parser/authoredExtent.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import type { Box } from "./plate.ts";

/** Dashes that run from an element to the end of its sound, as long as it sounds. */
export interface ScopeExtent {
  /** In units of the dashes, from the first of them on. */
  setOffset(offset: number): void;
  place(box: Box): void;
  remove(): void;
}

export const DASH_PERIOD = 12;
const DASHES = "8 4";
const WIDTH = 2.5;
const HALF_BAR = 10;

/** Takes the line that the composer has drawn beside the element, or draws one in the picture's group. */
export function drawScopeExtent(
  target: Element,
  group: SVGGElement,
  { length, color }: { readonly length: number; readonly color: string },
): ScopeExtent {
  const drawn = authoredLine(target);
  return drawn ? adopt(drawn, color) : draw(group, length, color);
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
    place() {},
    remove() {
      if (before === null) line.removeAttribute("style");
      else line.setAttribute("style", before);
    },
  };
}

function draw(group: SVGGElement, length: number, color: string): ScopeExtent {
  const style = `stroke: ${color}; stroke-opacity: 0.8; stroke-width: ${WIDTH}`;
  const line = svgElement("line", { class: "scope-extent", style: `${style}; stroke-dasharray: ${DASHES}` });
  const bar = svgElement("line", { class: "scope-extent", style });
  group.append(line, bar);
  return {
    setOffset: (offset) => line.style.setProperty("stroke-dashoffset", offset.toFixed(1)),
    place({ x, y, width, height }) {
      const [start, middle] = [x + width, y + height / 2];
      const end = start + length;
      setAttributes(line, { x1: start, x2: end, y1: middle, y2: middle });
      setAttributes(bar, { x1: end, x2: end, y1: middle - HALF_BAR, y2: middle + HALF_BAR });
    },
    remove() {
      line.remove();
      bar.remove();
    },
  };
}
