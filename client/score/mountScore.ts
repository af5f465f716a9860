import { firstPlaces, type PlainElement } from "../../common/drawing/movedAlike.ts";
import type { DrawnScore } from "../../common/drawnScore.ts";
import { forgetScore, geometry, measureScore, scoreDrawing } from "../state/geometry.ts";
import { projectPath } from "../state/project.ts";
import { onProject } from "../state/projectLife.ts";
import { boxOf } from "./boxes/boxOf.ts";
import { keepReferencesApart } from "./drawing/ownIds.ts";
import { prepareDrawing } from "./drawing/prepareDrawing.ts";
import { sourceOf } from "./drawingSource.ts";
import { fittedHeight, onTurned } from "./heldUpright.ts";
import { chooseScoreShape, type ScoreShape, type ScrollDirection } from "./scoreShape.ts";

const DOWN_THE_PAGE = { display: "block", height: "auto", verticalAlign: "" } as const;
const ALONG_THE_PAGE = { display: "inline-block", width: "auto", verticalAlign: "top" } as const;

/**
 * Puts a drawing into the page: container, stage, inner and drawing. The stage is what moves; the drawing
 * itself stays where it is for as long as it is mounted.
 */
export function mountScore(container: HTMLElement, drawing: SVGSVGElement): SVGSVGElement {
  void prepareDrawing(drawing, projectPath(""));
  const svg = document.adoptNode(drawing);
  svg.id = "score";
  container.replaceChildren();
  // Opened from the start screen, it would be hidden, and nothing in it could be measured.
  container.style.display = "block";
  keepReferencesApart(svg);

  const stage = box("scrollStage");
  stage.style.willChange = "transform";
  stage.style.transformOrigin = "left top";
  const inner = box("scoreInner");
  const wrapper = document.createElement("div");
  wrapper.className = "velmora-score-inner";
  stage.append(inner);
  inner.append(wrapper);
  wrapper.append(svg);
  container.append(stage);
  geometry.scoreContainer = container;
  return svg;
}

/** Learns the score's axis, direction and length, then lays it out for scrolling. */
export function shapeScore(svg: SVGSVGElement, wish: ScrollDirection, saved?: number): void {
  const viewBox = svg.viewBox.baseVal;
  // Asked only of a drawing that says nothing of its size: a large score would be laid out once more for it.
  const drawn = viewBox?.width ? null : boxOf(svg);
  const shape = chooseScoreShape(
    {
      width: svg.getAttribute("width"),
      height: svg.getAttribute("height"),
      viewBox: drawn ? null : viewBox,
      drawnWidth: drawn?.width ?? 0,
      scrollDir: svg.getAttribute("data-scroll-dir"),
    },
    wish,
  );
  if (drawn) svg.setAttribute("viewBox", `${drawn.x} ${drawn.y} ${drawn.width} ${drawn.height}`);
  geometry.scrollMode = shape.scrollMode;
  geometry.scrollReversed = shape.reversed;
  measureScore(lengthOf(svg, shape, { file: sourceOf(svg)?.file, saved }));
  applyWideScrollLayout();
}

/** How long a drawing would be as the score that is open here, in its own units. */
export function lengthAsScore(drawing: SVGSVGElement, from: SavedFile): DrawnScore {
  const [width, height] = [drawing.getAttribute("width"), drawing.getAttribute("height")];
  const size = { width, height, viewBox: drawing.viewBox.baseVal, drawnWidth: 0, scrollDir: null };
  return lengthOf(drawing, chooseScoreShape(size, geometry.scrollMode === "vertical" ? "ttb" : "ltr"), from);
}

type SavedFile = Pick<NonNullable<DrawnScore["drawn"]>, "file" | "saved">;

function lengthOf(
  drawing: SVGSVGElement,
  { scrollMode, scoreWidth }: ScoreShape,
  { file, saved }: SavedFile,
): DrawnScore {
  const { x = 0, y = 0, width = 0, height = 0 } = drawing.viewBox.baseVal ?? {};
  if (!width || !height) return { scoreWidth, drawn: null };
  const isDown = scrollMode === "vertical";
  const [start, length, breadth] = isDown ? [y, height, width] : [x, width, height];
  const shapes = firstPlaces(elementsIn(drawing), isDown);
  return { scoreWidth, drawn: { file, saved, start, length, breadth, shapes } };
}

/** A drawing's elements as its file names them: no browser has laid out a drawing that waits. */
function* elementsIn(drawing: SVGSVGElement): Generator<PlainElement> {
  const within = drawing.getElementsByTagName("*");
  for (let start = 0; start <= within.length; start++) {
    const each = start === 0 ? drawing : within[start - 1]!;
    const attributes = Object.fromEntries(Array.from(each.attributes, ({ name, value }) => [name, value]));
    const end = start + 1 + each.getElementsByTagName("*").length;
    yield { name: each.localName, attributes, start, end };
  }
}

/** Fits the drawing into the window across the scroll axis; along it, it is as long as it likes. */
export function applyWideScrollLayout(): void {
  const svg = scoreDrawing();
  if (!svg) return;
  svg.removeAttribute("width");
  svg.removeAttribute("height");
  const vertical = geometry.scrollMode === "vertical";
  // One by one: what the drawing's own program has written beside them holds for all of it.
  Object.assign(svg.style, vertical ? DOWN_THE_PAGE : ALONG_THE_PAGE);
  sizeDrawing();
  document.body.classList.toggle("vertical-scroll", vertical);
  document.body.classList.toggle("horizontal-scroll", !vertical);
  document.body.classList.toggle("scroll-reversed", geometry.scrollReversed);
}

/**
 * Shows the drawing as large as this screen's zoom says. No style that the drawing's elements inherit may change
 * with it: a dense score would take a tenth of a second for each step of a pinch.
 */
export function sizeDrawing(): void {
  const svg = scoreDrawing();
  if (!svg) return;
  const { width, height } = svg.viewBox.baseVal;
  const [side, window, length] =
    geometry.scrollMode === "vertical"
      ? (["width", "100vw", width] as const)
      : (["height", fittedHeight(), height] as const);
  svg.style[side] = `calc(${window} * ${geometry.scoreZoom})`;
  // What lies over the drawing and counts in its units keeps its look at every zoom.
  svg.parentElement?.style.setProperty(
    "--drawing-unit",
    `calc(${window} / ${length} * ${geometry.scoreZoom})`,
  );
}

function box(id: string): HTMLDivElement {
  const element = document.createElement("div");
  element.id = id;
  element.style.cssText = "display: block; margin: 0; padding: 0; line-height: 0;";
  return element;
}

onTurned(sizeDrawing);
onProject("opening", () => {
  geometry.scoreContainer?.replaceChildren();
  forgetScore();
});
