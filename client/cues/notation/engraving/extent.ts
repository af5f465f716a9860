import type { Ink } from "./ink.ts";

/** Drawn after a fragment to show how long it goes on: a thick bar, or a thin line, dashed or with an arrow. */
export function engraveExtent(
  x: number,
  y: number,
  length: number,
  style: string | undefined,
  space: number,
): Ink[] {
  const end = x + length;
  if (style === "arrow") {
    return [
      { kind: "line", from: [x, y], to: [end - space, y], width: 0.2 * space },
      { kind: "glyph", name: "arrowheadBlackRight", x: end - 1.196 * space, y: y + 0.456 * space, space },
    ];
  }
  if (style === "line" || style === "dashed") {
    const dash = style === "dashed" ? space : undefined;
    return [
      { kind: "line", from: [x, y], to: [end, y], width: 0.2 * space, dash },
      { kind: "line", from: [end, y - space], to: [end, y + space], width: 0.2 * space },
    ];
  }
  return [{ kind: "line", from: [x, y], to: [end, y], width: 0.6 * space }];
}
