import type { PlacedNote } from "./engraveStave.ts";
import { GLYPHS } from "./glyphs.ts";
import type { Ink } from "./ink.ts";

export interface Gliss {
  readonly id?: string | number;
  readonly from: NotePlace;
  readonly to: NotePlace;
  /** "straight", "dashed" or "wavy". */
  readonly style?: string;
}

export interface NotePlace {
  /** Of a system; the first when missing. */
  readonly stave?: number;
  readonly index: number;
}

/** A line from head to head, clear of both and of the second note's accidental. */
export function drawGliss(a: PlacedNote, b: PlacedNote, style: string | undefined, space: number): Ink[] {
  const [start, end] = a.x <= b.x ? [a, b] : [b, a];
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const length = Math.hypot(dx, dy);
  const gap = start.half + 0.35 * space;
  // Steep lines pass the accidental; flat ones would cut through it.
  const meetsAccidental = Math.abs(dy / dx) * (end.x - end.left) < 1.9 * space;
  const before = meetsAccidental ? ((end.x - end.left + 0.35 * space) * length) / dx : gap;
  if (length - gap - before < space / 2) return [];
  const along = (distance: number): [number, number] => [
    start.x + (dx * distance) / length,
    start.y + (dy * distance) / length,
  ];
  const [from, to] = [along(gap), along(length - before)];
  if (style === "wavy") return wave(from, to, space);
  const dash = style === "dashed" ? 0.8 * space : undefined;
  return [{ kind: "line", from, to, width: 0.18 * space, dash }];
}

function wave(
  [x1, y1]: readonly [number, number],
  [x2, y2]: readonly [number, number],
  space: number,
): Ink[] {
  const length = Math.hypot(x2 - x1, y2 - y1);
  const count = Math.max(1, Math.round(length / space));
  const [stepX, stepY] = [(x2 - x1) / count, (y2 - y1) / count];
  const size = length / count;
  const [, top] = GLYPHS.wiggleGlissando.box;
  // The glyph stands on its baseline; half its height brings its middle onto the line.
  const drop = -top / 2;
  return Array.from({ length: count }, (_, i) => ({
    kind: "glyph",
    name: "wiggleGlissando",
    x: x1 + stepX * i - stepY * drop,
    y: y1 + stepY * i + stepX * drop,
    space: size,
    angle: (Math.atan2(stepY, stepX) * 180) / Math.PI,
  }));
}
