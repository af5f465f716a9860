import { boxOf } from "../../score/boxes/boxOf.ts";
import { screenMatrix } from "../../score/svgCoords.ts";

/** Units of the target's parent, to the right and below. */
const GAP = 10;

/** The transforms of what stands beside another, and those that it had before. */
const places = new WeakMap<Element, { readonly now: string; readonly before: string | null }>();

/** Moves an element so that it begins just below and to the right of another, such as a panel beside its button. */
export function placeBeside(target: Element, source: Element): void {
  // A panel's own cue leaves it where it was drawn.
  if (target.contains(source)) return;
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
  putBack(target);
  const now = `translate(${x + GAP - own.x}, ${y + GAP - own.y})`;
  places.set(target, { now, before: target.getAttribute("transform") });
  target.setAttribute("transform", now);
}

/** To where it was, unless somebody has moved it since. */
export function putBack(target: Element): void {
  const place = places.get(target);
  places.delete(target);
  if (place?.now !== target.getAttribute("transform")) return;
  if (place.before === null) target.removeAttribute("transform");
  else target.setAttribute("transform", place.before);
}
