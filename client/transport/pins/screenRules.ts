/** A box in the drawing or on the screen. */
export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Maps (x, y) to (a·x + c·y + e, b·x + d·y + f). A plain record, since browsers have two kinds that do not mix. */
export interface AffineMatrix {
  readonly a: number;
  readonly b: number;
  readonly c: number;
  readonly d: number;
  readonly e: number;
  readonly f: number;
}

export const SCREEN_ANCHORS: readonly string[] = [
  "center",
  "centre",
  "top",
  "bottom",
  "left",
  "right",
  "topleft",
  "topright",
  "bottomleft",
  "bottomright",
];

/** A number is the share of the window's width, in percent. */
export type PinSize = "fit" | "cover" | "actual" | number;

export interface ScreenPlace {
  /** One of `SCREEN_ANCHORS`. */
  readonly anchor: string;
  readonly size: PinSize;
  /** Pixels from the window's edges. */
  readonly margin: number;
}

export function readPinSize(raw: string | number | null | undefined): PinSize {
  const text = String(raw ?? "")
    .toLowerCase()
    .replace("%", "")
    .trim();
  if (text === "cover" || text === "actual") return text;
  const percent = Number(text);
  return text !== "" && percent > 0 && Number.isFinite(percent) ? percent : "fit";
}

/** Where on the screen a box belongs; its aspect ratio is kept. */
export function placeRect(natural: Box, screen: Box, { anchor, size, margin }: ScreenPlace): Box {
  const scale = scaleOf(natural, screen, size, margin);
  const width = natural.width * scale;
  const height = natural.height * scale;
  const sideways = anchor.includes("left") ? 0 : anchor.includes("right") ? 1 : 0.5;
  const down = anchor.includes("top") ? 0 : anchor.includes("bottom") ? 1 : 0.5;
  return {
    x: screen.x + margin + (screen.width - 2 * margin - width) * sideways,
    y: screen.y + margin + (screen.height - 2 * margin - height) * down,
    width,
    height,
  };
}

function scaleOf(natural: Box, screen: Box, size: PinSize, margin: number): number {
  if (size === "actual") return 1;
  if (typeof size === "number") return (screen.width * size) / 100 / natural.width;
  const across = Math.max(1, screen.width - 2 * margin) / natural.width;
  const down = Math.max(1, screen.height - 2 * margin) / natural.height;
  return size === "cover" ? Math.max(across, down) : Math.min(across, down);
}

/** Applies `inner` first, then `outer`. */
export function composeMatrix(outer: AffineMatrix, inner: AffineMatrix): AffineMatrix {
  const { a, b, c, d, e, f } = outer;
  return {
    a: a * inner.a + c * inner.b,
    b: b * inner.a + d * inner.b,
    c: a * inner.c + c * inner.d,
    d: b * inner.c + d * inner.d,
    e: a * inner.e + c * inner.f + e,
    f: b * inner.e + d * inner.f + f,
  };
}

/** Null when nothing leads back, as from a score that is collapsed to a line. */
export function invertMatrix({ a, b, c, d, e, f }: AffineMatrix): AffineMatrix | null {
  const det = a * d - b * c;
  if (det === 0 || !Number.isFinite(det)) return null;
  return {
    a: d / det,
    b: -b / det,
    c: -c / det,
    d: a / det,
    e: (c * f - d * e) / det,
    f: (b * e - a * f) / det,
  };
}

/** Puts one box onto another. */
export function fitMatrix(from: Box, to: Box): AffineMatrix {
  const a = to.width / from.width;
  const d = to.height / from.height;
  return { a, b: 0, c: 0, d, e: to.x - a * from.x, f: to.y - d * from.y };
}
