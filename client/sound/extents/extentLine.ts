import type { CueType } from "../../parser/kinds/cueKinds.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { fineUnitOf } from "../../score/fineUnit.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { drawingOf, svgLocalMatrix } from "../../score/worldCoords.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";

/**
 * The line that shows how far a cue's region reaches: dashes from the element to the region's end, where a bar
 * stands. All of it is drawn in the frame of the element's parent, beside the element.
 */
export interface ExtentLine {
  readonly group: SVGGElement;
  readonly line: SVGLineElement;
  readonly bar: SVGLineElement;
  /** What takes hold of the bar; it is no part of the drawing. */
  readonly handle: SVGRectElement;
  readonly unit: number;
}

/** An element's edges and middle, in the frame of its parent. */
export interface ParentPlace {
  readonly parent: SVGGraphicsElement;
  /** From the window to the parent's frame. */
  readonly toParent: DOMMatrix;
  readonly left: number;
  readonly right: number;
  readonly middle: number;
  /** Units of the frame for one of the line, which is as fine on every drawing. */
  readonly unit: number;
}

const CLASS = "dsl-extent-line";
const DEFAULT_COLOR = "#8ac";
const WIDTH = 2.5;
const HALF_BAR = 10;
const DASHES = new Map<CueType, readonly number[]>([
  ["cueAudio", [2, 6]],
  ["cueAudioPool", [4, 4]],
  ["cueSynth", [3, 3]],
]);
const USUAL_DASHES = [6, 4];
const GRIP = { width: 18, height: 32 };

/** Reads two things of layout; null for an element that is not rendered. */
export function placeInParent(element: Element): ParentPlace | null {
  const parent = authoredParent(element);
  if (!(parent instanceof SVGGraphicsElement)) return null;
  const frame = screenMatrix(parent);
  const box = element.getBoundingClientRect();
  if (!frame?.a || !frame.d || (box.width === 0 && box.height === 0)) return null;
  const toParent = frame.inverse();
  const y = box.top + box.height / 2;
  const left = toParent.transformPoint({ x: box.left, y });
  const right = toParent.transformPoint({ x: box.right, y });
  return { parent, toParent, left: left.x, right: right.x, middle: right.y, unit: unitIn(parent) };
}

function unitIn(parent: SVGGraphicsElement): number {
  const { a = 1, b = 0 } = svgLocalMatrix(parent) ?? {};
  const scale = Math.hypot(a, b) || 1;
  return Math.min(1, Number((fineUnitOf(drawingOf(parent)) / scale).toPrecision(3)));
}

export interface Look {
  readonly type: CueType;
  readonly color: string | null;
}

/** Draws the line, or takes the one that the score file holds. */
export function drawExtentLine(element: Element, place: ParentPlace, look: Look): ExtentLine {
  const { parent, unit } = place;
  const group = bakedLine(element) ?? svgElement("g", {});
  const [line = svgElement("line", {}), bar = svgElement("line", {})] = group.querySelectorAll("line");
  const dashes = DASHES.get(look.type) ?? USUAL_DASHES;
  const [width, height] = [GRIP.width * unit, GRIP.height * unit];
  const stroke = {
    stroke: look.color ?? DEFAULT_COLOR,
    "stroke-opacity": "0.8",
    "stroke-width": WIDTH * unit,
  };
  setAttributes(group, { class: CLASS, "pointer-events": "none" });
  setAttributes(line, {
    ...stroke,
    "stroke-dasharray": dashes.map((length) => length * unit).join(" "),
  });
  setAttributes(bar, stroke);
  const handle = svgElement("rect", {
    class: "dsl-extent-hit",
    width,
    height,
    fill: "transparent",
    "pointer-events": "all",
  });
  handle.style.cursor = "ew-resize";
  group.append(line, bar, handle);
  if (group.parentNode !== parent) parent.append(group);
  return { group, line, bar, handle, unit };
}

/** Puts the line beside its element. */
export function moveStart(
  { line, bar, handle, unit }: ExtentLine,
  { right, middle }: Pick<ParentPlace, "right" | "middle">,
): void {
  setAttributes(line, { x1: right, y1: middle, y2: middle });
  setAttributes(bar, { y1: middle - HALF_BAR * unit, y2: middle + HALF_BAR * unit });
  setAttributes(handle, { y: middle - (GRIP.height / 2) * unit });
}

export function moveEnd({ line, bar, handle, unit }: ExtentLine, x: number): void {
  setAttributes(line, { x2: Math.max(x, Number(line.getAttribute("x1"))) });
  setAttributes(bar, { x1: x, x2: x });
  setAttributes(handle, { x: x - (GRIP.width / 2) * unit });
}

/** The line as the score file keeps it. */
export function bakeExtentLine({ group }: ExtentLine, hostId: string): string {
  const copy = group.cloneNode(true) as SVGGElement;
  copy.querySelector("rect")?.remove();
  for (const line of copy.querySelectorAll("line")) line.removeAttribute("stroke-dashoffset");
  copy.removeAttribute("style");
  setAttributes(copy, { id: `dsl-extent-${hostId}`, "data-extent-for": hostId });
  return new XMLSerializer().serializeToString(copy).replace(' xmlns="http://www.w3.org/2000/svg"', "");
}

/** The line that the score file holds. A group with anything else than `bakeExtentLine` writes is the composer's own. */
export function bakedLine(element: Element): SVGGElement | undefined {
  const parent = authoredParent(element);
  if (!element.id || !parent) return undefined;
  // An animation of the group around both may have wrapped them.
  const baked = [
    ...parent.querySelectorAll<SVGGElement>(`g.${CLASS}[data-extent-for="${CSS.escape(element.id)}"]`),
  ].find((line) => authoredParent(line) === parent);
  if (!baked || [...baked.children].some((child) => child.localName !== "line")) return undefined;
  if (baked.childElementCount === 2) return baked;
  baked.remove();
  return undefined;
}
