import { GLYPHS, type GlyphName } from "./glyphs.ts";

/** One mark on the paper, in the notation's own units, y pointing down. */
export type Ink =
  | {
      readonly kind: "glyph";
      readonly name: GlyphName;
      readonly x: number;
      readonly y: number;
      /** Size of a staff space; the height alone may be stretched. */
      readonly space: number;
      readonly stretch?: number;
      /** Degrees clockwise about the glyph's origin. */
      readonly angle?: number;
    }
  | {
      readonly kind: "line";
      readonly from: readonly [number, number];
      readonly to: readonly [number, number];
      readonly width: number;
      readonly dash?: number;
    }
  | {
      readonly kind: "text";
      readonly text: string;
      /** Middle of the text, and its baseline. */
      readonly x: number;
      readonly y: number;
      readonly size: number;
      readonly italic?: boolean;
    }
  | { readonly kind: "frame"; readonly box: Box; readonly radius: number; readonly width: number };

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export function boxOf(ink: Ink): Box {
  switch (ink.kind) {
    case "glyph": {
      const [left, top, right, bottom] = GLYPHS[ink.name].box;
      const { x, y, space, stretch = 1 } = ink;
      return {
        left: x + left * space,
        top: y + top * space * stretch,
        right: x + right * space,
        bottom: y + bottom * space * stretch,
      };
    }
    case "line": {
      const [[x1, y1], [x2, y2], half] = [ink.from, ink.to, ink.width / 2];
      return {
        left: Math.min(x1, x2),
        top: Math.min(y1, y2) - half,
        right: Math.max(x1, x2),
        bottom: Math.max(y1, y2) + half,
      };
    }
    case "text": {
      // Devices differ in their fonts; half an em a letter is wide enough for all.
      const half = (ink.text.length * ink.size) / 4;
      return {
        left: ink.x - half,
        top: ink.y - ink.size * 0.75,
        right: ink.x + half,
        bottom: ink.y + ink.size * 0.2,
      };
    }
    case "frame":
      return ink.box;
  }
}

export function boxAround(boxes: readonly Box[]): Box {
  return {
    left: Math.min(...boxes.map((box) => box.left)),
    top: Math.min(...boxes.map((box) => box.top)),
    right: Math.max(...boxes.map((box) => box.right)),
    bottom: Math.max(...boxes.map((box) => box.bottom)),
  };
}
