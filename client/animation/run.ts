/** The handle of what moves now. A run is held, corrected and ended through this. */
export type Run = LoopRun | ListRun | BoundRun;

interface Handle {
  pause(): void;
  /**
   * Goes on where it was paused; a run that has been stopped stays so. With an instant, in ms of the page's monotonic
   * clock, it goes on as if it had not rested since then.
   */
  play(since?: number): void;
  stop(): void;
}

/** What a run that ends after a few rounds, or takes its durations in turn, has to know to join others. */
export interface RunCounts {
  /** Rounds that are over. */
  readonly round?: number | undefined;
  /** Steps of a list that were taken before the present one. */
  readonly step?: number | undefined;
}

interface Placed extends Handle {
  /** 0..1 of a whole round. */
  getPhase(): number;
  getCounts(): RunCounts;
  /** Carries the run to where another page has it, in the direction set last. What is not told stays. */
  setPhase(phase: number, counts?: RunCounts): void;
  /** For what goes there and back: 1 on the way out, -1 on the way home. */
  getDirection(): number | undefined;
  setDirection(direction: number): void;
  /** Gains so many seconds on the clock, or loses them, without a jump. */
  shift(seconds: number): void;
}

/** Goes round evenly. */
export interface LoopRun extends Placed {
  readonly kind: "loop";
}

/** Goes from one value to the next. */
export interface ListRun extends Placed {
  readonly kind: "list";
}

/** Follows signals, which are the same on every page: there is nothing to correct. */
export interface BoundRun extends Handle {
  readonly kind: "bound";
}

/** Where a run stands: a phase 0..1 of its round, or of one pass when it goes there and back. */
export interface RunPlace extends RunCounts {
  readonly phase: number;
  readonly direction?: number | undefined;
}

/** Carries a run to where another page has it. */
export function takeTo(run: Run | null, { phase, direction, round, step }: RunPlace): void {
  if (!run || run.kind === "bound") return;
  if (direction !== undefined) run.setDirection(direction);
  run.setPhase(phase, { round, step });
}

/** Null for a run that has no place of its own. */
export function placeOf(run: Run | null): RunPlace | null {
  if (!run || run.kind === "bound") return null;
  return { phase: run.getPhase(), direction: run.getDirection(), ...run.getCounts() };
}
