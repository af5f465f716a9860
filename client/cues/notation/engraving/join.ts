import { GLYPHS } from "./glyphs.ts";
import type { Ink } from "./ink.ts";

/** What joins the staves of a system on its left. */
export type Join = "brace" | "bracket" | "organ" | "none";

export function chooseJoin(wanted: string | undefined, staveCount: number): Join {
  if (wanted === "brace" || wanted === "bracket" || wanted === "organ" || wanted === "none") return wanted;
  return staveCount === 2 ? "brace" : "bracket";
}

/** The line through all staves, and what stands before it. `spans` are top and bottom of each stave. */
export function joinStaves(spans: readonly (readonly [number, number])[], join: Join, space: number): Ink[] {
  const [first, last] = [spans[0], spans.at(-1)];
  if (!first || !last || first === last) return [];
  const [top, bottom] = [first[0], last[1]];
  const line: Ink = { kind: "line", from: [0, top], to: [0, bottom], width: 0.16 * space };
  if (join === "brace") return [line, brace(top, bottom, space)];
  if (join === "bracket") return [line, ...bracket(top, bottom, space)];
  // The manuals share a brace, the pedal stands alone.
  if (join === "organ") return [line, brace(top, (spans.at(-2) ?? last)[1], space)];
  return [line];
}

function brace(top: number, bottom: number, space: number): Ink {
  const [, glyphTop, right] = GLYPHS.brace.box;
  const stretch = (bottom - top) / (-glyphTop * space);
  const wide = space * Math.min(3, Math.sqrt(stretch) * 1.4);
  return {
    kind: "glyph",
    name: "brace",
    x: -0.3 * space - right * wide,
    y: bottom,
    space: wide,
    stretch: (stretch * space) / wide,
  };
}

function bracket(top: number, bottom: number, space: number): Ink[] {
  const x = -0.65 * space;
  const left = x - 0.25 * space;
  const reach = 0.25 * space;
  return [
    { kind: "line", from: [x, top - reach], to: [x, bottom + reach], width: 0.5 * space },
    { kind: "glyph", name: "bracketTop", x: left, y: top - reach, space },
    { kind: "glyph", name: "bracketBottom", x: left, y: bottom + reach, space },
  ];
}
