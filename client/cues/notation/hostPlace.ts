import { boxOf } from "../../score/boxes/boxOf.ts";
import { ownDisplacementOf } from "../../score/dragging.ts";

/**
 * Top left corner of the element that carries a notation, in its parent's coordinates, where it was drawn. Its own
 * transform moves that corner, but never turns or stretches the notation.
 */
export function hostCorner(host: Element): DOMPoint {
  if (!(host instanceof SVGGraphicsElement)) return new DOMPoint(...attributesOf(host));
  const { x, y, width, height } = drawnBox(host);
  const moved = ownDisplacementOf(host);
  const matrix = new DOMMatrix().translateSelf(-moved.x, -moved.y);
  for (const step of host.transform.baseVal) matrix.multiplySelf(DOMMatrix.fromMatrix(step.matrix));
  const corners = [x, x + width].flatMap((cornerX) =>
    [y, y + height].map((cornerY) => matrix.transformPoint({ x: cornerX, y: cornerY })),
  );
  return new DOMPoint(
    Math.min(...corners.map((corner) => corner.x)),
    Math.min(...corners.map((corner) => corner.y)),
  );
}

/** In its own coordinates. A rectangle says it without a layout, also where nothing of it is seen. */
function drawnBox(host: SVGGraphicsElement): DOMRectReadOnly {
  if (host instanceof SVGRectElement) {
    const { x, y, width, height } = host;
    return new DOMRectReadOnly(...[x, y, width, height].map((length) => length.baseVal.value));
  }
  const box = boxOf(host);
  return box.width || box.height ? box : new DOMRectReadOnly(...attributesOf(host));
}

function attributesOf(host: Element): [x: number, y: number] {
  return [
    Number.parseFloat(host.getAttribute("x") ?? "") || 0,
    Number.parseFloat(host.getAttribute("y") ?? "") || 0,
  ];
}
