import type { Random } from "../../parser/randomValues.ts";

/** Seconds between hits whose rate cannot be read, or is none. */
const UNRATED = 2;
const SHORTEST = 0.01;

/** Seconds to the next hit, for a rate in hits per minute. A jitter of 0.5 draws from half to one and a half gaps. */
export function drawGap(rate: number, jitter: number, random: Random = Math.random): number {
  if (!(rate > 0)) return UNRATED;
  const gap = 60 / rate;
  if (!(jitter > 0)) return gap;
  const shortest = Math.max(SHORTEST, gap * (1 - jitter));
  return shortest + random() * (gap * (1 + jitter) - shortest);
}
