import { GLYPHS, type GlyphName } from "./glyphs.ts";
import type { Box } from "./ink.ts";
import type { Note } from "./stave.ts";

/** Lengths in staff spaces. */
const GAP = 0.28;
const CHORD_GAP = 0.12;
const CHORD_REACH = 1.6;

interface Head {
  readonly x: number;
  readonly y: number;
  readonly half: number;
}

/**
 * The left edge of each note's accidental, or of its head where it has none. In a chord, which notes form when they
 * are moved together, a sign stands left of all that it would touch.
 */
export function placeAccidentals(notes: readonly Note[], heads: readonly Head[], space: number): number[] {
  const lefts = heads.map(({ x, half }) => x - half);
  const signs: Box[] = [];
  const downwards = [...notes.keys()].sort((a, b) => notes[b]!.position - notes[a]!.position);
  for (const i of downwards) {
    const { accidental } = notes[i]!;
    const head = heads[i]!;
    if (!accidental) continue;
    const chord = heads.filter(({ x }) => Math.abs(x - head.x) < CHORD_REACH * space);
    const obstacles = chord.length > 1 ? [...chord.map((other) => headBox(other, space)), ...signs] : [];
    let sign = signBox(accidental, lefts[i]! - GAP * space, head.y, space);
    for (;;) {
      const hit = obstacles.find((box) => overlap(box, sign));
      if (!hit) break;
      sign = signBox(accidental, hit.left - CHORD_GAP * space, head.y, space);
    }
    signs.push(sign);
    lefts[i] = sign.left;
  }
  return lefts;
}

function signBox(glyph: GlyphName, end: number, y: number, space: number): Box {
  const [left, top, right, bottom] = GLYPHS[glyph].box;
  return { left: end - (right - left) * space, right: end, top: y + top * space, bottom: y + bottom * space };
}

function overlap(a: Box, b: Box): boolean {
  return a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;
}

function headBox({ x, y, half }: Head, space: number): Box {
  return { left: x - half, right: x + half, top: y - space / 2, bottom: y + space / 2 };
}
