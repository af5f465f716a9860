import type { Edge } from "../../control/edges.ts";
import { plainId } from "../../parser/speltNames.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { arrowBetween, type Box } from "./connectionsViewPath.ts";

/** Lines over the score, one for each connection, from what drives to what is driven. */
export interface ConnectionLines {
  readonly node: SVGSVGElement;
  /** Follows the elements as they move. The answer draws what was seen. */
  look(): () => void;
  /** Brings some connections forward; with none, all are equal again. */
  pick(edges: readonly Edge[]): void;
}

interface Line {
  readonly edge: Edge;
  /** Null for what comes from outside, or from nowhere. */
  readonly source: Element | null;
  /** How many others lead to the same element before it. Their lines and labels lie apart. */
  readonly order: number;
  readonly node: SVGGElement;
  readonly path: SVGPathElement;
  readonly label: SVGTextElement;
  readonly frames: readonly SVGRectElement[];
}

/** Distance to the name of a source that is not in the score, in px. */
const OUTSIDE_PX = 72;
const FRAME_PX = 5;
const LABEL_PX = 16;

export function makeConnectionLines(edges: readonly Edge[]): ConnectionLines {
  const node = make("svg", "connection-lines");
  const taken = new Map<Element, number>();
  const lines = edges.map((edge) => {
    const order = taken.get(edge.el) ?? 0;
    taken.set(edge.el, order + 1);
    return makeLine(edge, order);
  });
  node.append(...lines.map((line) => line.node));
  return {
    node,
    look() {
      const ends = lines.map(endsOf);
      return () => {
        for (const [index, line] of lines.entries()) place(line, ends[index] ?? null);
      };
    },
    pick(picked) {
      node.classList.toggle("some-picked", picked.length > 0);
      for (const line of lines) line.node.classList.toggle("picked", picked.includes(line.edge));
    },
  };
}

function makeLine(edge: Edge, order: number): Line {
  const { uid = "", address } = edge.from;
  const source = uid === "transport" ? document.getElementById("playhead") : findElementByUid(uid);
  const node = make("g", `connection-${edge.kind}`);
  const path = make("path");
  const label = make("text");
  const frames = [make("rect"), make("rect")];
  const what = edge.to.param ?? "fires";
  label.textContent = source ? what : `${address ?? plainId(uid)} → ${what}`;
  node.append(...frames, path, label);
  return { edge, source, order, node, path, label, frames };
}

/** Null while the driven element is not shown. */
function endsOf({ edge, source }: Line): readonly [from: Box, to: Box] | null {
  const to = edge.el.getBoundingClientRect();
  if (to.width === 0 && to.height === 0) return null;
  const middle = to.y + to.height / 2;
  if (!source) return [{ x: to.x + to.width / 2, y: to.y - OUTSIDE_PX, width: 0, height: 0 }, to];
  const from = source.getBoundingClientRect();
  // The playhead is as long as the window: its line leaves it beside the element.
  return [source.id === "playhead" ? { x: from.x, y: middle, width: from.width, height: 0 } : from, to];
}

function place({ node, path, label, frames, order }: Line, ends: readonly [Box, Box] | null): void {
  const line = ends && arrowBetween(...ends, 0.1 + order * 0.12);
  node.style.display = line ? "" : "none";
  if (!line) return;
  path.setAttribute("d", line.d);
  label.setAttribute("x", String(line.middle.x));
  label.setAttribute("y", String(line.middle.y + order * LABEL_PX));
  for (const [index, { x, y, width, height }] of ends.entries()) {
    const frame = frames[index]!;
    frame.setAttribute("x", String(x - FRAME_PX));
    frame.setAttribute("y", String(y - FRAME_PX));
    frame.setAttribute("width", String(width + 2 * FRAME_PX));
    frame.setAttribute("height", String(height + 2 * FRAME_PX));
  }
}

function make<Name extends keyof SVGElementTagNameMap>(name: Name, className?: string) {
  const node = document.createElementNS("http://www.w3.org/2000/svg", name);
  if (className) node.setAttribute("class", className);
  return node;
}
