import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { addDragHandle } from "../../score/dragging.ts";
import { fineUnitIn } from "../../score/fineUnit.ts";
import { isInMotion } from "../../score/motion.ts";
import { onMoved } from "../../score/movedElements.ts";
import { svgLocalMatrix } from "../../score/worldCoords.ts";
import { isPaintedDark } from "../../ui/darkShapes.ts";
import { svgElement } from "../../ui/svgElement.ts";

/**
 * What a picture of a sound is engraved on: a group in the drawing, right beside the element that it belongs to. It
 * goes where the element goes, but does not stand in it, since composers often hide the elements of sounds.
 */
export interface Plate {
  readonly group: SVGGElement;
  /** Has the element measured and its picture drawn anew, with the next frame. */
  redraw(): void;
}

/** In the plate's own units, of which a drawing is some hundred high, whatever it counts in. */
export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/**
 * Units of the element for one of the plate. Below 0 along an axis that a group turns over, as the layers of a PDF do:
 * nobody reads mirrored letters.
 */
interface Scale {
  readonly x: number;
  readonly y: number;
}

/**
 * `isQuiet` on what is a drawing of its own, and no sheet for a picture: on text, circles and lines. The picture then lies
 * beneath it, faint and without a frame.
 */
type Draw = (box: Box, isQuiet: boolean) => void;

interface LaidPlate extends Plate {
  readonly target: SVGGraphicsElement;
  scale: Scale | null;
  readonly draw: Draw;
  follow(): void;
}

/** What the groups around the element would lend to all that is drawn here. */
const PLAIN =
  "stroke: none; stroke-opacity: 1; stroke-dasharray: none; fill: none; fill-opacity: 1; letter-spacing: normal; text-anchor: start";

/** Opacity of a picture that lies beneath what was drawn. */
const QUIET = 0.5;

const plates = new Set<LaidPlate>();
/** Plates to be measured: one layout of the page serves all that come together. */
let waiting = new Set<LaidPlate>();

/** The drawing is called with the element's box, and again whenever that has changed. */
export function layPlate(
  target: SVGGraphicsElement,
  scope: Scope,
  attributes: Readonly<Record<string, string>>,
  draw: Draw,
): Plate {
  const group = svgElement("g", { ...attributes, "pointer-events": "none", style: PLAIN });
  const plate: LaidPlate = {
    target,
    group,
    draw,
    scale: null,
    redraw() {
      if (plates.has(plate)) waiting.add(plate);
    },
    follow() {
      const own = target.getAttribute("transform") ?? "";
      const { x, y } = plate.scale ?? { x: 1, y: 1 };
      const scale = x === 1 && y === 1 ? "" : `scale(${x} ${y})`;
      group.setAttribute("transform", `${own} ${scale}`.trim());
    },
  };
  plates.add(plate);
  waiting.add(plate);
  addDragHandle(target, group);
  const moves = new MutationObserver(plate.follow);
  moves.observe(target, { attributeFilter: ["transform"] });
  scope.add(() => {
    moves.disconnect();
    plates.delete(plate);
    waiting.delete(plate);
    group.remove();
  });
  return plate;
}

/** For code that gives an element another size. */
export function redrawOn(element: Element): void {
  for (const plate of plates) if (element.contains(plate.target)) plate.redraw();
}

onMoved(({ element }) => redrawOn(element));

watchLayout(() => {
  if (waiting.size === 0) return undefined;
  const due = Array.from(waiting, (plate) => {
    const [scale, box] = [scaleOf(plate), boxOf(plate.target)];
    const opacity = opacityOn(plate.target, box.height / Math.abs(scale.y));
    return { plate, scale, box, opacity, isOnDark: opacity === 1 && isDark(plate.target) };
  });
  waiting = new Set();
  return () => {
    for (const { plate, scale, box, opacity, isOnDark } of due) {
      plate.group.classList.toggle("is-on-dark", isOnDark);
      engrave(plate, scale, box, opacity);
    }
  };
});

/** Units of a plate, below which a shape is a line. */
const THIN = 12;

/** 1 on what is there for the picture, 0 where the picture would only peep out from beneath. */
function opacityOn(target: SVGGraphicsElement, height: number): number {
  const { localName } = target;
  const isFilled = () => getComputedStyle(target).fill !== "none";
  if (/^(?:circle|ellipse)$/.test(localName)) return isFilled() ? 0 : QUIET;
  const isLine = /^(?:text|tspan|line|polyline)$/.test(localName) || height < THIN;
  return isLine || (localName === "path" && !isFilled()) ? QUIET : 1;
}

const isDark = (target: Element): boolean =>
  target instanceof SVGGeometryElement && isPaintedDark(target) === true;

function engrave(plate: LaidPlate, scale: Scale, { x, y, width, height }: Box, opacity: number): void {
  const { target, group } = plate;
  // Nothing is drawn on what is hidden. What shows it says so.
  const isHidden = width === 0 && height === 0;
  group.style.display = isHidden ? "none" : "";
  if (isHidden) return;
  plate.scale = scale;
  plate.follow();
  const box = {
    x: (scale.x < 0 ? x + width : x) / scale.x,
    y: (scale.y < 0 ? y + height : y) / scale.y,
    width: width / Math.abs(scale.x),
    height: height / Math.abs(scale.y),
  };
  const isQuiet = opacity < 1;
  plate.draw(box, isQuiet);
  group.style.opacity = String(opacity);
  // An animation may have put a group of its own around the element.
  if (isQuiet && target.previousSibling !== group) target.before(group);
  if (!isQuiet && target.nextSibling !== group) target.after(group);
}

/** What carries an element along may scale it, and its picture with it. */
function scaleOf({ target, scale }: LaidPlate): Scale {
  if (scale && isInMotion(target)) return scale;
  const unit = fineUnitIn(target);
  const { a, b, c, d } = svgLocalMatrix(target) ?? new DOMMatrix();
  if (a * d >= b * c) return { x: unit, y: unit };
  return d < 0 ? { x: unit, y: -unit } : { x: -unit, y: unit };
}
