/** The handle of what moves now. Whoever holds, corrects or ends a run does it through this. */
export type Run = LoopRun | ListRun | BoundRun;

interface Handle {
  pause(): void;
  /** Goes on where it was paused; a run that has been stopped stays so. */
  play(): void;
  stop(): void;
}

interface Placed extends Handle {
  /** 0..1 of a whole round. */
  getPhase(): number;
  /** Carries the run to where another page has it, in the direction set last. */
  setPhase(phase: number): void;
  /** For what goes there and back: 1 on the way out, -1 on the way home. */
  getDirection?(): number | undefined;
  setDirection?(direction: number): void;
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
