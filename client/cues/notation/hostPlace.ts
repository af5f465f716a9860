import { type DraggableElement, drag, dragCompanions } from "../../state/drag.ts";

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
  // The transform of a dragged element holds its displacement, which comes on top of its place.
  if (dragOf(host)) return new DOMPoint(x, y);
  const matrix = new DOMMatrix();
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

/** Puts the group behind its host, in place, and lets it follow when the host is dragged. */
export function placeWithHost(host: Element, group: SVGGElement, { x, y }: DOMPoint): void {
  const home = `translate(${x}, ${y})`;
  const moved = dragOf(host);
  group.setAttribute("transform", moved ? `translate(${moved.dx}, ${moved.dy}) ${home}` : home);
  host.after(group);
  const companions = dragCompanions.get(host) ?? new Map<SVGGElement, string>();
  dragCompanions.set(host, companions);
  for (const companion of companions.keys()) if (!companion.isConnected) companions.delete(companion);
  companions.set(group, home);
}

function dragOf(host: Element): DraggableElement | undefined {
  return [...(drag._dragRegistry?.values() ?? [])].find(({ el, dx, dy }) => el === host && (dx || dy));
}
