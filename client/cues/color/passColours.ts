/*
 * Turns a cue's values into a run of steps between colours. A walk says which colour comes next,
 * the durations say how long the way takes, and the colour last shown is kept here, so that a step
 * starts where the one before left off. Placing the run from outside sets that same colour.
 */
import { alongWalk } from "../../animation/lists/alongWalk.ts";
import { type Step, startListRun } from "../../animation/lists/listRun.ts";
import { readDurations } from "../../animation/lists/stepDurations.ts";
import { type ValueSource, valuesOf, walkThrough } from "../../animation/lists/walk.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { parseColorToHSL } from "./anyColour.ts";
import { type Hsl, interpolateHSL, UNKNOWN } from "./hsl.ts";
import { getCurrentColor } from "./paint.ts";
import { showColour } from "./showColour.ts";

/** Passes from colour to colour, or switches in the middle between two; to a single one from the colour it has. */
export function passColours(
  stage: Stage,
  values: CueValue | undefined,
  target: string,
  args: ParamsOf<"cueColor">,
): Run | null {
  const { element, cfg, life, resumeAt, followSpeed } = stage;
  const colours = coloursOf(values);
  if (!colours) {
    console.warn("[color] No values for sequence");
    return null;
  }
  const order = String(args["mode"] ?? "")
    .trim()
    .toLowerCase();
  const durations = readDurations(args["dur"], 1);
  followSpeed(args["dur"], { baseDur: durations.plain, minDur: 0.1, maxDur: 30 });
  // A source without a finite length has no end to turn at and no passes to count, so `mode:alt`
  // and `loop` matter to lists alone.
  const isList = Number.isFinite(colours.length);
  const walk = walkThrough(colours, {
    turns: isList && order === "alt",
    passes: isList ? Number(args["loop"]) || 0 : 0,
    comesRound: true,
  });

  // The first colour of a list or pattern is where the run starts, so it is taken from the walk
  // here. A single colour stays in the walk as the first goal.
  let goal = Array.isArray(values) || !isList ? walk.next() : null;
  let colour = goal === null || goal === "wait" ? getCurrentColor(element, target) : goal;
  const passTo = (next: Hsl): Step => {
    const from = colour;
    goal = next;
    return {
      seconds: durations.next(),
      hold: 0,
      move(progress) {
        // With red and blue in `mode:step`, progress 0.4 still shows red and 0.5 already blue.
        const isSwitched = progress < 0.5 ? from : next;
        colour = order === "step" ? isSwitched : interpolateHSL(from, next, progress);
        // `run` is bound once `startListRun` has returned, so no step may move before then.
        showColour(stage, colour, target, run.getPhase(), "h");
      },
    };
  };
  const run = startListRun({
    onEnd: life.dispose,
    speed: () => cfg.speedMultiplier,
    next() {
      // The present goal is recognised by object identity, not by its numbers: in `[red, red]` the
      // second red is another value.
      const next = walk.next((value) => value === goal);
      return next === "wait" ? { seconds: 0, hold: durations.next(), move() {} } : next && passTo(next);
    },
    ...alongWalk(walk, durations, {
      start: colour,
      standAt(value) {
        colour = value;
      },
      stepTo: passTo,
    }),
  });
  if (resumeAt) takeTo(run, resumeAt);
  return run;
}

/** A list is read once: two places of it are never the same colour object. */
function coloursOf(values: CueValue | undefined): ValueSource<Hsl> | null {
  const source = valuesOf(values);
  if (!source) return null;
  const read = (index: number): Hsl | null => {
    const value = source.draw(index);
    // The copy gives each place its own object, as `readColour` hands out the same one whenever a
    // name recurs.
    return value === null ? null : { ...(parseColorToHSL(value) ?? UNKNOWN) };
  };
  if (!Number.isFinite(source.length)) return { length: source.length, draw: read };
  const list = Array.from({ length: source.length }, (_, index) => read(index) ?? UNKNOWN);
  // The index comes round: place 3 of three colours is the first again.
  return { length: list.length, draw: (index) => list[index % list.length] ?? null };
}
