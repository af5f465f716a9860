import { onScanned } from "../../engine/scanHooks.ts";
import type { CueValue } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { authoredParent } from "../../score/authoredParent.ts";
import { boxOf } from "../../score/boxes/boxOf.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { holdsMotion, measureAtRest } from "../../score/motion.ts";
import { boxWithin } from "../../score/svgCoords.ts";
import { lookAhead, sightOf } from "./sights.ts";

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where an object begins its journey. */
export interface Home {
  readonly element: SVGGraphicsElement;
  /** Its middle as drawn, in its own units. */
  readonly own: Point;
  /** Its middle in the frame in which it is moved. */
  readonly place: Point;
  /** From that frame to the screen. */
  readonly toScreen: DOMMatrix;
}

const MOST_SCATTERED = 32;

/** What `to:` names, one or several. */
export function waypointsIn(to: CueValue | undefined): readonly CueValue[] {
  if (Array.isArray(to)) return to;
  return to === undefined || to === null || to === "" ? [] : [to];
}

/** Where each waypoint lies now, seen from home; what cannot be found is left out. `random` chooses the scattered ones. */
export function placesOfWaypoints(home: Home, to: readonly CueValue[], random: () => number): Point[] {
  return to.flatMap((waypoint) => {
    if (Array.isArray(waypoint) && waypoint.length >= 2) {
      const [x, y] = waypoint.map(Number);
      return [{ x: x! - home.own.x, y: y! - home.own.y }];
    }
    const count = scattered(waypoint);
    if (count !== null) return scatter(home, count, random);
    const id = String(waypoint);
    const target = shapeNamed(home.element, id);
    if (!target) console.warn("[trans]", `waypoint "${id}" not found`);
    const place = target instanceof SVGGraphicsElement ? middleOf(target, home.toScreen) : null;
    return place ? [{ x: place.x - home.place.x, y: place.y - home.place.y }] : [];
  });
}

/** The middle of an element in another frame; null for one that is not drawn. */
export function middleOf(element: SVGGraphicsElement, frame: DOMMatrix): Point | null {
  const sight = sightOf(element);
  if (!sight) return null;
  const { x, y, width, height } = sight.box;
  const middle = new DOMPoint(x + width / 2, y + height / 2);
  return middle.matrixTransform(sight.toScreen).matrixTransform(frame.inverse());
}

/** Looks at all that the places of waypoints are measured by. */
export function lookAtWaypoints(element: SVGGraphicsElement, to: readonly CueValue[]): void {
  for (const waypoint of to) {
    if (Array.isArray(waypoint)) continue;
    if (scattered(waypoint) !== null) {
      surroundings.set(element, lookAround(element));
      continue;
    }
    const place = shapeNamed(element, String(waypoint));
    if (place instanceof SVGGraphicsElement) lookAhead(place);
  }
}

export const isScattered = (to: readonly CueValue[]) => to.some((waypoint) => scattered(waypoint) !== null);

/** How many places `scatter` or `scatter(3)` asks for; null for any other waypoint. */
function scattered(waypoint: CueValue): number | null {
  const text = isNode(waypoint, "funcCall") ? `${waypoint.name}(${waypoint.args[0] ?? ""})` : waypoint;
  const [found, count = "1"] = /^\s*scatter\s*(?:\(\s*(\d*)\s*\))?\s*$/i.exec(String(text)) ?? [];
  return found === undefined ? null : Math.min(MOST_SCATTERED, Math.max(1, Number(count || 1)));
}

const rooms = new WeakMap<Element, DOMRectReadOnly>();

/** The box of a group as it was drawn: what moves in it is elsewhere on each screen. */
function roomIn(group: SVGGraphicsElement): DOMRectReadOnly {
  const isMoving = holdsMotion(group);
  const known = isMoving ? rooms.get(group) : undefined;
  const measure = () => boxOf(group);
  const room = known ?? (isMoving ? measureAtRest(group, measure) : measure());
  rooms.set(group, room);
  return room;
}

interface Surroundings {
  readonly room: DOMRectReadOnly;
  /** The element's own box there. */
  readonly own: DOMRectReadOnly;
}

/** What was looked at during a scan, before anything moves. */
const surroundings = new Map<Element, Surroundings | null>();

/** What holds the element; null where that is no drawing. */
function lookAround(element: SVGGraphicsElement): Surroundings | null {
  const group = authoredParent(element);
  if (!(group instanceof SVGGraphicsElement)) return null;
  return { room: roomIn(group), own: boxWithin(element, group) };
}

/** Places anywhere inside the group that holds the element. */
function scatter({ element, place }: Home, count: number, random: () => number): Point[] {
  const { room, own } = surroundings.get(element) ?? lookAround(element) ?? {};
  if (!own || !room?.width || !room.height) {
    console.warn("[trans]", "scatter: no parent box for", element.id);
    return [];
  }
  return Array.from({ length: count }, () => ({
    x: anywhere(room.x, room.width, own.width, random) - place.x,
    y: anywhere(room.y, room.height, own.height, random) - place.y,
  }));
}

/** A middle for something so long that it lies within the bounds, or in their middle when it is too long. */
function anywhere(start: number, length: number, own: number, random: () => number): number {
  const room = length - own;
  return start + (room > 0 ? own / 2 + random() * room : length / 2);
}

onScanned(() => surroundings.clear());
