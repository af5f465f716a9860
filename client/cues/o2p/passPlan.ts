import type { Easing } from "../../control/easeCurves.ts";

export interface PassOptions {
  /** Positions 0..1 that cut the path into stretches, in their order. */
  readonly at: readonly number[];
  /** Seconds for the stretches, one after the other, over all passes. */
  readonly durs: readonly number[];
  readonly eases: readonly Easing[];
  /** Where the pass begins. It goes once round. */
  readonly start: number;
  /** How many passes there were before. */
  readonly pass: number;
}

/** One traversal: how long it takes, and how much of the path is done once a part 0..1 of that time is over. */
export interface PassPlan {
  readonly seconds: number;
  readonly ease: Easing;
}

/** Lets each stretch of a path take its own time. */
export function planPass({ at, durs, eases, start, pass }: PassOptions): PassPlan {
  const cuts = [0, ...at, 1];
  const stretches = cuts.slice(1).map((to, index) => {
    const turn = pass * (at.length + 1) + index;
    const seconds = durs[turn % durs.length] ?? 1;
    return {
      from: cuts[index]!,
      to,
      seconds,
      ease: eases[turn % eases.length] ?? ((share: number) => share),
    };
  });
  // The stretch in which it begins is also its last one, each time with a part of the seconds.
  const partOf = (stretch: (typeof stretches)[number], from: number, to: number) => {
    const share = (to - from) / (stretch.to - stretch.from);
    return { ...stretch, from, to, seconds: stretch.seconds * share };
  };
  const ahead = stretches
    .filter(({ to }) => to > start)
    .map((one) => partOf(one, Math.max(one.from, start), one.to));
  const behind = stretches
    .filter(({ from }) => from < start)
    .map((one) => partOf(one, one.from, Math.min(one.to, start)));
  const parts = [...ahead, ...behind];
  const seconds = parts.reduce((sum, part) => sum + part.seconds, 0);
  return {
    seconds,
    ease(phase) {
      let [left, done] = [phase * seconds, 0];
      for (const part of parts) {
        const length = part.to - part.from;
        if (left < part.seconds) return done + length * part.ease(left / part.seconds);
        left -= part.seconds;
        done += length;
      }
      return 1;
    },
  };
}
