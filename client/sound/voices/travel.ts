/**
 * How far a play has come in its file. Its rate can glide to another one while it sounds, and what it shows, where it
 * pauses and when it ends must still be true. Times are those of the audio clock.
 */
export interface Travel {
  readonly since: number;
  /** Seconds of the file behind it at that time. */
  readonly covered: number;
  readonly rate: number;
  /** The rate it had before, and from which it glides. */
  readonly from: number;
}

/** Seconds that a change of rate takes. */
export const RATE_GLIDE = 0.05;

export const steady = (since: number, covered: number, rate: number): Travel => ({
  since,
  covered,
  rate,
  from: rate,
});

export function coveredAt({ since, covered, rate, from }: Travel, time: number): number {
  const passed = Math.max(0, time - since);
  const gliding = Math.min(passed, RATE_GLIDE);
  const glide = from * gliding + ((rate - from) * gliding ** 2) / (2 * RATE_GLIDE);
  return covered + glide + rate * (passed - gliding);
}

export function rateAt({ since, rate, from }: Travel, time: number): number {
  return from + (rate - from) * Math.min(1, Math.max(0, time - since) / RATE_GLIDE);
}

/** When it has come so far, also within a glide. */
export function timeOf({ since, covered: before, rate, from }: Travel, covered: number): number {
  const distance = covered - before;
  const glideDistance = ((from + rate) / 2) * RATE_GLIDE;
  if (rate !== from && distance > glideDistance)
    return since + RATE_GLIDE + (distance - glideDistance) / rate;
  return since + (2 * distance) / (from + Math.sqrt(from ** 2 + (2 * (rate - from) * distance) / RATE_GLIDE));
}
