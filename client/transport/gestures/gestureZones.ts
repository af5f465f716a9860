/** What a double tap does depends on where it lands. All who answer one ask here, so that no tap is answered twice. */

/** Share of the window's height that each of the two edge zones takes. */
export const EDGE_FRACTION = 1 / 6;
/** Share of the window's width that each side zone of the middle band takes. */
export const SIDE_FRACTION = 1 / 10;

/** The gaps between two taps that make them a double tap, in ms. A shorter one is one tap that trembled. */
const DOUBLE_TAP_MIN = 40;
const DOUBLE_TAP_MAX = 350;

export const isTopZone = (y: number, height = innerHeight): boolean => y < height * EDGE_FRACTION;
export const isBottomZone = (y: number, height = innerHeight): boolean => y >= height * (1 - EDGE_FRACTION);
export const isMiddleZone = (y: number, height = innerHeight): boolean =>
  !isTopZone(y, height) && !isBottomZone(y, height);
/** Whether `x` lies in the left zone of the middle band. */
export const isLeftZone = (x: number, width = innerWidth): boolean => x < width * SIDE_FRACTION;
export const isRightZone = (x: number, width = innerWidth): boolean => x >= width * (1 - SIDE_FRACTION);

/** Pairs taps that are at most so many ms apart: a third quick one begins a new pair. */
export function makeTapPair(longest = DOUBLE_TAP_MAX) {
  let first = Number.NEGATIVE_INFINITY;
  return {
    /** Answers whether this tap, in ms, is the second of two. */
    isSecond(at: number): boolean {
      const gap = at - first;
      const isPair = gap >= DOUBLE_TAP_MIN && gap <= longest;
      first = isPair ? Number.NEGATIVE_INFINITY : at;
      return isPair;
    },
    forget(): void {
      first = Number.NEGATIVE_INFINITY;
    },
  };
}
