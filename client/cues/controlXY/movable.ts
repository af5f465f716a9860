import type { Scope } from "../../core/scope.ts";
import { fineUnitIn } from "../../score/fineUnit.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { boxWithin } from "../../score/svgCoords.ts";

/** An element that stands where a pad says, with the look that it was drawn with. */
export interface Movable {
  readonly element: SVGGraphicsElement;
  /** The element in whose coordinates its places are. */
  readonly paper: SVGGraphicsElement;
  /** Measures all that is written beside the element, whatever the drawing counts in. */
  readonly unit: number;
  /** Its box as it was drawn, before anybody has moved it. */
  readonly box: DOMRectReadOnly;
  /** Puts its middle there, turned by so many degrees about it. */
  put(to: DOMPointReadOnly, degrees?: number): void;
}

export function makeMovable(element: SVGGraphicsElement, scope: Scope): Movable | null {
  const paper = element.parentElement;
  if (!(paper instanceof SVGGraphicsElement)) return null;
  const drawn = element.getAttribute("transform") ?? "";
  const box = boxWithin(element, paper);
  const middle = middleOf(box);
  const bearsCues = element.matches("[data-velmora]") || element.querySelector("[data-velmora]") !== null;
  const show = (transform: string) => {
    element.setAttribute("transform", transform);
    if (bearsCues) tellMoved({ element, isRestored: true });
  };
  scope.add(() => show(drawn));
  return {
    element,
    paper,
    box,
    unit: fineUnitIn(paper),
    put({ x, y }, degrees) {
      const turn = degrees === undefined ? "" : ` rotate(${degrees}, ${middle.x}, ${middle.y})`;
      show(`translate(${x - middle.x}, ${y - middle.y})${turn} ${drawn}`.trim());
    },
  };
}

function middleOf({ x, y, width, height }: DOMRectReadOnly): DOMPoint {
  return new DOMPoint(x + width / 2, y + height / 2);
}
