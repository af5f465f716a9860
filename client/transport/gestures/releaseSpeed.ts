/** A pointer's place along the scroll axis in px, and when, in ms. */
export interface Sample {
  readonly along: number;
  readonly at: number;
}

/** Older movement says nothing about how the pointer was let go. */
const WINDOW_MS = 100;
/** Within less time than this no speed can be told. */
const SHORTEST_MS = 10;

/** How fast the pointer was moving as it lifted, in px per second; 0 when it had come to rest. */
export function releaseSpeed(samples: readonly Sample[], liftedAt: number): number {
  const recent = samples.filter(({ at }) => liftedAt - at < WINDOW_MS);
  const [first, last] = [recent[0], recent.at(-1)];
  if (!first || !last || last.at - first.at <= SHORTEST_MS) return 0;
  return ((last.along - first.along) / (last.at - first.at)) * 1000;
}
