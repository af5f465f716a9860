import { matrixBetween } from "../../score/boxes/drawnMatrix.ts";
import { boxWithin } from "../../score/svgCoords.ts";
import { svgElement } from "../../ui/svgElement.ts";

/**
 * Stretches a drawing, by a matrix in its own coordinates. Words only go where they belong, and `left` are left as
 * they are, for whoever moves them.
 */
export function stretchGround(drawing: SVGSVGElement, stretch: DOMMatrix, left: readonly Element[]): void {
  const words = [...drawing.querySelectorAll("text")];
  const whole = [...left, ...words];
  const wraps: { element: Element; matrix: DOMMatrix }[] = [];

  function look(group: SVGGraphicsElement): void {
    const own = matrixBetween(group, drawing);
    if (!own) return;
    const within = own.inverse().multiply(stretch).multiply(own);
    for (const element of group.children) {
      if (left.includes(element)) continue;
      if (element instanceof SVGTextElement)
        wraps.push({ element, matrix: shift(boxWithin(element, group), within) });
      else if (element instanceof SVGGraphicsElement && whole.some((one) => element.contains(one)))
        look(element);
      else wraps.push({ element, matrix: within });
    }
  }

  look(drawing);
  // An element may have a transform of its own, by an attribute or by a rule.
  for (const { element, matrix } of wraps) {
    const wrap = svgElement("g", { transform: String(matrix) });
    element.replaceWith(wrap);
    wrap.append(element);
  }
}

/** Takes the middle of a box to where the matrix has it. */
function shift({ x, y, width, height }: DOMRectReadOnly, by: DOMMatrix): DOMMatrix {
  const middle = new DOMPoint(x + width / 2, y + height / 2);
  const to = middle.matrixTransform(by);
  return new DOMMatrix().translate(to.x - middle.x, to.y - middle.y);
}
