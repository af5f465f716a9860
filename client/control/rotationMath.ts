import { within01 } from "../../common/within01.ts";

/**
 * The angles of rotation handles, in degrees: 0 at 7 o'clock, growing clockwise, as on the knob of a mixer. A
 * "continuous" one turns round and round; a "limited" one has a stop at each end of its arc, and a gap below.
 */
export type RotationMode = "continuous" | "limited";

const LIMITED_ARC = 270;
const FULL_TURN = 360;
/** Where 0 lies, clockwise from 3 o'clock, as drawings count. */
const ZERO = 120;
/** How far, in degrees, a quick finger turns between two of its messages. */
const LEAP = 30;

/** What `hmode:` asks for; empty when it wants no handle. */
export function normalizeHmodeValue(text: string): RotationMode | "" {
  const word = text.trim().toLowerCase();
  if (["", "none", "off", "false", "0"].includes(word)) return "";
  return word === "limited" ? "limited" : "continuous";
}

/** One mode for each handle, from one text for all or a list by their places; empty where none is written. */
export function parseHmode(value: unknown, count: number): (RotationMode | "")[] {
  return Array.from({ length: count }, (_, index) => {
    const written: unknown = Array.isArray(value) ? value[index] : value;
    return typeof written === "string" ? normalizeHmodeValue(written) : "";
  });
}

/** The length of a handle's arc in degrees. */
export function parseRotRange(value: unknown, mode: string): number {
  const written = Number(value);
  if (written > 0) return Math.min(written, FULL_TURN);
  return mode === "limited" ? LIMITED_ARC : FULL_TURN;
}

/**
 * Where a handle goes that is pulled to an angle. In the gap the nearer stop holds it, but one that rests at a stop is
 * not thrown over to the other.
 */
export function constrainRotation(angle: number, mode: string, range: number, previous: number): number {
  if (mode !== "limited" || (angle >= 0 && angle <= range)) return angle;
  const turned = withinTurn(angle);
  if (turned <= range) return turned;
  const [nearer, other] = turned - range < FULL_TURN - turned ? [range, 0] : [0, range];
  return Math.abs(previous - other) < Math.min(LEAP, range / 2) ? other : nearer;
}

/** The angle as a value 0..1. */
export function normalizeRotation(angle: number, mode: string, range: number): number {
  if (mode === "limited" && range) return within01(angle / range);
  return withinTurn(angle) / FULL_TURN;
}

export function denormalizeRotation(p: number, mode: string, range: number): number {
  return p * (mode === "limited" && range ? range : FULL_TURN);
}

/** The angle at which a point lies around a centre; `y` grows downwards. */
export function rotationTowards(point: DOMPointReadOnly, centre: DOMPointReadOnly): number {
  const drawn = (Math.atan2(point.y - centre.y, point.x - centre.x) * 180) / Math.PI;
  return withinTurn(drawn - ZERO);
}

/** The angle that a transform needs: transforms count from 3 o'clock. */
export function drawnAngle(angle: number): number {
  return angle + ZERO;
}

function withinTurn(angle: number): number {
  return ((angle % FULL_TURN) + FULL_TURN) % FULL_TURN;
}
