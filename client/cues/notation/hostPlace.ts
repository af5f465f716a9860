import { displacementOf } from "../../score/preProcessDrag.ts";

/**
 * Top left corner of the element that carries a notation, in its parent's coordinates, where it was drawn. Its own
 * transform moves that corner, but never turns or stretches the notation.
 */
export function hostCorner(host: Element): DOMPoint {
  const written = attributesOf(host);
  if (!(host instanceof SVGGraphicsElement)) return new DOMPoint(...written);
  const { x: left, y: top, width, height } = host.getBBox();
  // A rectangle without fill and stroke may report no box at all.
  const [x, y] = width || height ? [left, top] : written;
  const moved = displacementOf(host);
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

function attributesOf(host: Element): [x: number, y: number] {
  return [
    Number.parseFloat(host.getAttribute("x") ?? "") || 0,
    Number.parseFloat(host.getAttribute("y") ?? "") || 0,
  ];
}
