import type { ListRunOptions, Step } from "./listRun.ts";
import type { StepDurations } from "./stepDurations.ts";
import type { Walk } from "./walk.ts";

/** How a run along a list of values says where it is, and how another page's word takes it elsewhere. */
export function alongWalk<Value>(
  walk: Walk<Value>,
  durations: StepDurations,
  { start, standAt, stepTo }: { start: Value; standAt(value: Value): void; stepTo(value: Value): Step },
): Pick<ListRunOptions, "phase" | "direction" | "counts" | "seek"> {
  return {
    phase: walk.phase,
    direction: walk.direction,
    counts: () => ({ round: walk.round(), step: durations.count() }),
    seek(phase, direction, { round, step = durations.count() }) {
      const found = walk.seek(phase, direction, round);
      if (!found) return null;
      durations.goTo(step);
      if (found.before !== null) standAt(found.before === "start" ? start : found.before);
      return { step: stepTo(found.value), progress: found.progress };
    },
  };
}
