import { publish } from "../../../core/pageGlobals.ts";
import { boxOf } from "../../../score/boxes/boxOf.ts";
import { bakePath, type FieldBounds } from "./bakePath.ts";
import { lerpAzimuth, lerpSpatial } from "./between.ts";
import { generators } from "./trajectories.ts";

/**
 * Places in a round field of the drawing, as spatialisers take them. Azimuth is in degrees from the front, the top of
 * the field, clockwise; elevation from -90 below to 90 above.
 */
export interface SpatialPosition {
  readonly azi: number;
  readonly elev: number;
  readonly dist: number;
  /** To the right, to the front and up. */
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** 0..1. */
  readonly aziNorm: number;
  readonly elevNorm: number;
  readonly distNorm: number;
}

/** `dx` and `dy` lead from the field's middle, to the right and down. Elevation 0..1 is 0.5 at the horizon. */
function mapToSpatial(
  mode: string | undefined,
  dx: number,
  dy: number,
  maxRadius: number,
  elevation = 0.5,
): SpatialPosition {
  return mode === "dome"
    ? svgToSpatialDome(dx, dy, maxRadius)
    : svgToSpatialPlan(dx, dy, maxRadius, elevation);
}

/** Seen from above: the listener is in the middle. */
function svgToSpatialPlan(dx: number, dy: number, maxRadius: number, elevation = 0.5): SpatialPosition {
  const dist = shareOfRadius(dx, dy, maxRadius);
  return position({ azi: azimuth(dx, dy), elev: (elevation - 0.5) * 180, dist, elevNorm: elevation });
}

/** A dome from above: the zenith is in the middle, and the horizon all around. */
function svgToSpatialDome(dx: number, dy: number, maxRadius: number): SpatialPosition {
  const height = 1 - shareOfRadius(dx, dy, maxRadius);
  return position({ azi: azimuth(dx, dy), elev: 90 * height, dist: 1, elevNorm: height });
}

function shareOfRadius(dx: number, dy: number, maxRadius: number): number {
  return Math.min(1, Math.hypot(dx, dy) / (maxRadius || 1));
}

function azimuth(dx: number, dy: number): number {
  return (toDegrees(Math.atan2(dx, -dy)) + 360) % 360;
}

function position({
  azi,
  elev,
  dist,
  elevNorm,
}: Pick<SpatialPosition, "azi" | "elev" | "dist" | "elevNorm">): SpatialPosition {
  const [a, e] = [toRadians(azi), toRadians(elev)];
  return {
    azi,
    elev,
    dist,
    x: dist * Math.sin(a) * Math.cos(e),
    y: dist * Math.cos(a) * Math.cos(e),
    z: dist * Math.sin(e),
    aziNorm: azi / 360,
    elevNorm,
    distNorm: dist,
  };
}

/** The round field that an element draws, in its own units. */
function resolveBounds(element?: Element | null): FieldBounds {
  if (!element) return { cx: 0, cy: 0, radius: 100 };
  const read = (name: string, usual: number) => Number.parseFloat(element.getAttribute(name) ?? "") || usual;
  const middle = { cx: read("cx", 0), cy: read("cy", 0) };
  if (element.localName === "circle") return { ...middle, radius: read("r", 100) };
  if (element.localName === "ellipse")
    return { ...middle, radius: Math.min(read("rx", 100), read("ry", 100)) };
  const { x, y, width, height } = element instanceof SVGGraphicsElement ? boxOf(element) : new DOMRect();
  return { cx: x + width / 2, cy: y + height / 2, radius: Math.min(width, height) / 2 };
}

/** What a renderer takes, by the name of its format. */
function buildOSCArgs(
  { azi, elev, dist, x, y, z, aziNorm, elevNorm, distNorm }: SpatialPosition,
  format = "aed",
  { gain = 1 }: { readonly gain?: number } = {},
): number[] {
  switch (format) {
    case "xyz":
      return [x, y, z];
    case "ad":
      return [azi, dist];
    case "ae":
      return [azi, elev];
    case "aedg":
      return [azi, elev, dist, gain * (1 - dist * 0.5)];
    case "spacemap":
      return [x, y];
    case "raw":
      return [aziNorm, elevNorm, distNorm];
    default:
      return [azi, elev, dist];
  }
}

/** For performers to read. */
function formatSpatialOverlay({ azi, elev, dist, x, y, z }: SpatialPosition, format?: string): string {
  const direction = `az:${azi.toFixed(1)}°`;
  switch (format) {
    case "aed":
    case "aedg":
      return `${direction} el:${elev.toFixed(1)}° d:${dist.toFixed(2)}`;
    case "xyz":
      return `x:${x.toFixed(2)} y:${y.toFixed(2)} z:${z.toFixed(2)}`;
    case "ad":
      return `${direction} d:${dist.toFixed(2)}`;
    default:
      return `${direction} el:${elev.toFixed(1)}°`;
  }
}

function toDegrees(radians: number): number {
  return (radians * 180) / Math.PI;
}

function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

export const velmoraSpatial = {
  mapToSpatial,
  svgToSpatialPlan,
  svgToSpatialDome,
  svgToSpatial: svgToSpatialPlan,
  resolveBounds,
  buildOSCArgs,
  formatSpatialOverlay,
  lerpAzimuth,
  lerpSpatial,
  generatorToSVGPath: bakePath,
  ...generators,
};

publish({ velmoraSpatial });
