/** How pads share a window. */
export interface PadCells {
  readonly columns: number;
  /** The buttons lie beside the pad, in a window too low for them below it. */
  readonly isLow: boolean;
}

/** Of the buttons of one pad in a line of their own, in px. */
export const BUTTONS_WIDTH = 372;
/** In px, as the style sheet has them. */
const GAP = 8;
const LEAST_SIDE = 160;
const LOW = 420;

/** The more room a finger has across and upwards, the better. Where there is too little, the window scrolls. */
export function shareWindow(count: number, width: number, height: number): PadCells {
  const grids = Array.from({ length: count }, (_, index) => {
    const columns = index + 1;
    const rows = Math.ceil(count / columns);
    return divide(columns, (width - GAP) / columns - GAP, (height - GAP) / rows - GAP);
  });
  const best = grids.reduce((best, grid) => (grid.side > best.side ? grid : best));
  if (best.side >= LEAST_SIDE) return best;
  return { columns: Math.max(1, Math.floor(width / BUTTONS_WIDTH)), isLow: false };
}

/** `side` is the shorter one of the field that is left in a cell. */
function divide(columns: number, width: number, height: number): PadCells & { side: number } {
  const isLow = height < LOW && width > 1.5 * BUTTONS_WIDTH;
  // What has no room in a line begins another.
  const buttons = 120 + 50 * Math.ceil(BUTTONS_WIDTH / width);
  const side = isLow ? Math.min(width - BUTTONS_WIDTH, height) : Math.min(width, height - buttons);
  return { columns, isLow, side };
}
