import { keepColorInDark } from "../../ui/colors.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { type Annotation, annotations, type Stroke } from "../annotations.ts";
import { layScoreSheet } from "../scoreSheet.ts";
import { DEFAULT_STROKE_COLOR, DEFAULT_STROKE_WIDTH } from "./pen.ts";
import { buildPathD } from "./strokePath.ts";

/** Holds a path for each stroke, the latest on top. */
export const { sheet: inkOverlay, read: readInk } = layScoreSheet("velmora-drawing-overlay");

// At the start, half the screen lies before the drawing. The pen writes there as well.
inkOverlay.append(svgElement("circle", { class: "ink-around", r: "300%", fill: "none" }));

const paths = new Map<string, SVGPathElement>();

export const pathOf = (id: string): SVGPathElement | undefined => paths.get(id);

/** Ink that was made on a page of the project is not on the score. */
export function isScoreInk(item: Annotation): item is Stroke {
  return item.kind === "stroke" && item.anchor?.mode === "scroll" && item.stroke.points.length > 0;
}

/** Shows a stroke. What was drawn under the pen stays as it is when the list has it. */
export function drawStroke(
  id: string,
  { points, color, width, opacity, groupId }: Stroke["stroke"],
): SVGPathElement {
  const path = paths.get(id) ?? svgElement("path", { "data-stroke-id": id, fill: "none" });
  setAttributes(path, {
    d: buildPathD(points),
    stroke: color || DEFAULT_STROKE_COLOR,
    "stroke-width": width || DEFAULT_STROKE_WIDTH,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
    opacity: opacity ?? 1,
    "data-group-id": groupId ?? "",
  });
  keepColorInDark(path, color || DEFAULT_STROKE_COLOR);
  // It stands where a hand has carried it.
  path.removeAttribute("transform");
  if (!paths.has(id)) inkOverlay.append(path);
  paths.set(id, path);
  return path;
}

export function eraseStroke(id: string): void {
  paths.get(id)?.remove();
  paths.delete(id);
}

annotations.onChange((ids) => {
  for (const id of ids) {
    const item = annotations.get(id);
    try {
      if (item && isScoreInk(item)) drawStroke(id, item.stroke);
      else eraseStroke(id);
    } catch (error) {
      // Old files and other programs leave things out. The rest shows all the same.
      console.error(`[drawing] "${id}" cannot be drawn:`, error);
    }
  }
});
