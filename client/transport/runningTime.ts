/** A time that runs or stands, by the page's own clock, in ms. */
export interface RunningTime {
  readonly elapsed: number;
  /** When it stood at `elapsed` and ran on; null while it stands. */
  readonly since: number | null;
}

export const NO_TIME: RunningTime = { elapsed: 0, since: null };

export function readTime({ elapsed, since }: RunningTime, now: number): number {
  return elapsed + (since === null ? 0 : now - since);
}

export function runFrom(elapsed: number, isRunning: boolean, now: number): RunningTime {
  return { elapsed, since: isRunning ? now : null };
}

/** "0:07", "12:30", "1:02:05" */
export function writeTime(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  const two = (part: number) => String(part % 60).padStart(2, "0");
  const minutes = Math.floor(seconds / 60);
  return minutes < 60
    ? `${minutes}:${two(seconds)}`
    : `${Math.floor(minutes / 60)}:${two(minutes)}:${two(seconds)}`;
}
