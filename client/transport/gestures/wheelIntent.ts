/** One line of a wheel that counts lines, and a page of a window that has no size, in px. */
const LINE_HEIGHT = 16;
const FALLBACK_PAGE = 800;
const ZOOM_PER_PX = 0.0025;

export interface WheelTurn {
  readonly deltaX: number;
  readonly deltaY: number;
  /** What a delta counts: 0 pixels, 1 lines, 2 pages. */
  readonly deltaMode: number;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

/** What the turn of a wheel finds on the page. */
export interface WheelPlace {
  /** It turns over something that scrolls or counts by itself. */
  readonly isTaken: boolean;
  readonly isEditing: boolean;
  readonly isLocked: boolean;
  /** The window's size along and across the scroll axis, in px. */
  readonly along: number;
  readonly across: number;
}

export type WheelIntent =
  /** Left to the browser. */
  | { readonly type: "none" }
  | { readonly type: "zoom"; readonly factor: number }
  /** Px across, and along the scroll axis. */
  | { readonly type: "pan" | "seek"; readonly px: number };

const NONE: WheelIntent = { type: "none" };

/** A touchpad's pinch comes as a wheel with Ctrl, its swipes as one that turns sideways too. */
export function wheelIntent(turn: WheelTurn, place: WheelPlace): WheelIntent {
  if (place.isTaken) return NONE;
  if (turn.ctrlKey || turn.metaKey) {
    if (place.isEditing) return NONE;
    return { type: "zoom", factor: Math.exp(-inPixels(turn.deltaY, turn, place.across) * ZOOM_PER_PX) };
  }
  if (turn.altKey || place.isEditing || place.isLocked) return NONE;
  const { deltaX, deltaY } = turn;
  const px = inPixels(Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY, turn, place.along);
  if (px === 0) return NONE;
  return turn.shiftKey ? { type: "pan", px: -px } : { type: "seek", px };
}

function inPixels(delta: number, { deltaMode }: WheelTurn, page: number): number {
  if (deltaMode === 1) return delta * LINE_HEIGHT;
  return deltaMode === 2 ? delta * (page || FALLBACK_PAGE) : delta;
}
