/** One line of `npm run bench`. */
export interface Measure {
  readonly what: string;
  /** What was seen, with its unit. */
  readonly seen: string;
  readonly limit: string;
  readonly holds: boolean;
}

/** A bench file exports `measures`. Each limit is set against a yardstick timed in the same run, since machines differ. */
export type Measures = () => Promise<Measure[]>;

/** The value below which the given share (0 to 1) of the samples lies. */
export function percentile(samples: readonly number[], share: number): number {
  const sorted = samples.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))] ?? Number.NaN;
}
