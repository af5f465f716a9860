/** How pads share a window. */
export interface PadCells {
  readonly columns: number;
  /** The buttons lie beside the pad, in a window too low for them below it. */
  readonly isLow: boolean;
}

/** In px, as the style sheet has it. */
const GAP = 8;
/** Of one pad, in px. */
export const BUTTONS = { width: 372, height: 170 };
const LOW = 420;

/** The more room a finger has across and upwards, the better. */
export function shareWindow(count: number, width: number, height: number): PadCells {
  const ways = Array.from({ length: count }, (_, index) => {
    const columns = index + 1;
    const rows = Math.ceil(count / columns);
    return divide(columns, (width - GAP) / columns - GAP, (height - GAP) / rows - GAP);
  });
  return ways.reduce((best, way) => (way.side > best.side ? way : best));
}

/** `side` is the shorter one of the field that is left in a cell. */
function divide(columns: number, width: number, height: number): PadCells & { side: number } {
  const isLow = height < LOW && width > 1.5 * BUTTONS.width;
  const side = isLow ? Math.min(width - BUTTONS.width, height) : Math.min(width, height - BUTTONS.height);
  return { columns, isLow, side };
}
