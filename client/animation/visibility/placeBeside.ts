import { boxOf } from "../../score/boxes/boxOf.ts";
import { screenMatrix } from "../../score/svgCoords.ts";

/** Units of the target's parent, to the right and below. */
const GAP = 10;

/** Moves an element so that it begins just below and to the right of another, such as a panel beside its button. */
export function placeBeside(target: Element, source: Element): void {
  const toScreen = screenMatrix(source);
  const parent = screenMatrix(target.parentElement);
  if (!toScreen || !parent || !(source instanceof SVGGraphicsElement)) {
    console.warn("[visibility] Could not get CTM for positioning");
    return;
  }
  const box = boxOf(source);
  const corner = new DOMPoint(box.x + box.width, box.y + box.height).matrixTransform(toScreen);
  const { x, y } = corner.matrixTransform(parent.inverse());
  // Where it was drawn, its own place counts from there.
  const own = target instanceof SVGGraphicsElement ? boxOf(target) : new DOMRect();
  target.setAttribute("transform", `translate(${x + GAP - own.x}, ${y + GAP - own.y})`);
}
