/** Positions 0..1 of the corners of a closed polygon, one after the other at even distances; null for other shapes. */
export function cornersOf(pathData: string): readonly number[] | null {
  const text = pathData.trim();
  if (!/z$/i.test(text)) return null;
  let count = 0;
  for (const [, letter = "", numbers = ""] of text.matchAll(/([mlhvz])([^mlhvz]*)/gi)) {
    const written = numbers.match(/-?[\d.]+/g)?.length ?? 0;
    count += /[ml]/i.test(letter) ? Math.floor(written / 2) : written;
  }
  return count < 3 ? null : Array.from({ length: count }, (_, index) => index / count);
}

/** A position this near to the beginning of the path counts as its first corner. */
const NEAR = 0.02;
const WRAP = 0.1;

/** The corner that an object has passed in a step, the first of several; null for none. */
export function cornerPassed(from: number, to: number, corners: readonly number[]): number | null {
  const isWrap = Math.abs(to - from) > 0.5;
  const isForward = isWrap ? to < from : to >= from;
  const [low, high] = isForward ? [from, to] : [to, from];
  const found = corners.findIndex((corner) => {
    if (corner === 0 && !isWrap && low < NEAR && high >= NEAR) return true;
    if (corner < WRAP / 2 && isWrap) return Math.max(from, to) > 1 - WRAP && Math.min(from, to) < WRAP;
    return !isWrap && (isForward ? from < corner && to >= corner : from > corner && to <= corner);
  });
  return found < 0 ? null : found;
}
