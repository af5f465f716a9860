/** What a drawing says of its size and direction, as read from its root element. */
export interface DrawnSize {
  readonly width: string | null;
  readonly height: string | null;
  readonly viewBox: { readonly width: number; readonly height: number } | null;
  /** Width of what is drawn, for a drawing that says nothing of its size. */
  readonly drawnWidth: number;
  /** The root's own wish, such as "rtl". */
  readonly scrollDir: string | null;
}

export type ScrollDirection = "auto" | "ltr" | "rtl" | "ttb" | "btu";

export interface ScoreShape {
  readonly scrollMode: "horizontal" | "vertical";
  readonly reversed: boolean;
  /** World units along the scroll axis. */
  readonly scoreWidth: number;
}

const FALLBACK_WIDTH = 40_960;
const FALLBACK_HEIGHT = 30_000;

/** Chooses a score's axis, direction and length: by the project's wish, else by its drawing. A portrait one scrolls down. */
export function chooseScoreShape(size: DrawnSize, wish: ScrollDirection): ScoreShape {
  const width = lengthOf(size.width) || size.viewBox?.width || size.drawnWidth;
  const height = lengthOf(size.height) || size.viewBox?.height || 0;
  const direction = wish === "auto" ? size.scrollDir : wish;
  const vertical = wish === "auto" ? width > 0 && height > width : wish === "ttb" || wish === "btu";
  return {
    scrollMode: vertical ? "vertical" : "horizontal",
    reversed: direction === "rtl" || direction === "btu",
    scoreWidth: vertical ? height || FALLBACK_HEIGHT : width || FALLBACK_WIDTH,
  };
}

/** The leading number of a length; a share of the window ("100%") is no length. */
function lengthOf(attribute: string | null): number {
  return attribute === null || attribute.includes("%") ? 0 : Number.parseFloat(attribute) || 0;
}
