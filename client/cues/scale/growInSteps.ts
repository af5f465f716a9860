/*
 * Scales an element through a series of sizes, each with its own width and height. The lists or
 * patterns for both sides are merged into one source, a walk chooses the next size from it, and
 * the list run plays the resulting steps. The steps share `size`, the size last shown, from which
 * the next growth starts. The same arguments also give the size for waiting, read from the first
 * entries without building the source.
 */
import { within01 } from "../../../common/within01.ts";
import { alongWalk } from "../../animation/lists/alongWalk.ts";
import { type Step, startListRun } from "../../animation/lists/listRun.ts";
import { readDurations } from "../../animation/lists/stepDurations.ts";
import { type ValueSource, valuesOf, walkThrough } from "../../animation/lists/walk.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import { getEasing } from "../../control/easing.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { AS_DRAWN, resize, type Size, sendSize } from "./scaler.ts";

/** Grows and shrinks from size to size. A list for one side alone gives both their size. */
export function growInSteps(stage: Stage, args: ParamsOf<"cueScale">): Run | null {
  const { element, cfg, life, resumeAt, followSpeed } = stage;
  const { dur, ease = "linear", hold, mode, interp, loop } = args;
  const sizes = sizesOf(args);
  if (!sizes) return null;
  const durations = readDurations(dur, 1);
  followSpeed(dur, { baseDur: durations.plain, minDur: 0.25, maxDur: 60 });
  // Without `loop:` the passes are 0, with which a list goes round again; `loop:1` ends at the
  // last size.
  const walk = walkThrough(sizes, { turns: mode === "alternate", passes: Number(loop) || 0 });
  const easing = getEasing(ease);
  const rest = Number(hold) || 0;

  let size = AS_DRAWN;
  const show = (next: Size) => {
    size = next;
    resize(element, size);
    cfg._currentT = run.getPhase();
    // The sent share looks at the width alone: 1 gives 0, 2.5 gives 0.5 and 4 gives 1.
    sendSize(stage, size, within01((size.x - 1) / 3));
  };
  const jumpTo = (target: Size): Step => ({ seconds: 0, hold: durations.next(), move: () => show(target) });
  const growTo = (target: Size): Step => {
    // Taken when the step is made, because `show` overwrites `size` with each move. Going from 1.5
    // to 2, half the share gives 1.75.
    const from = size;
    const between = (start: number, end: number, share: number) => start + (end - start) * share;
    return {
      seconds: durations.next(),
      hold: rest,
      move(progress) {
        const share = easing(progress);
        show({ x: between(from.x, target.x, share), y: between(from.y, target.y, share) });
      },
    };
  };
  const stepTo = interp === "step" ? jumpTo : growTo;

  const run = startListRun({
    onEnd: life.dispose,
    speed: () => cfg.speedMultiplier,
    next() {
      // Both sides must match for the element to be there already. So `[1, 1.5, 1]` begins by
      // growing to 1.5 at once, instead of spending a step on 1.
      const target = walk.next(({ x, y }) => x === size.x && y === size.y);
      if (target === "wait") return { seconds: 0, hold: durations.next(), move() {} };
      // A size is an object and so never falsy; only the null that ends the run passes through
      // unchanged.
      return target && stepTo(target);
    },
    ...alongWalk(walk, durations, {
      start: AS_DRAWN,
      standAt(value) {
        size = value;
      },
      stepTo,
    }),
  });
  if (resumeAt) takeTo(run, resumeAt);
  return run;
}

/** The size in which the element waits; a single value has none, so that the element grows to it. */
export function waitingSize(args: ParamsOf<"cueScale">): Size {
  const firstOf = (value: CueValue | undefined) => {
    const first = Array.isArray(value) ? evalMaybeRandom(value[0]) : null;
    return typeof first === "number" ? first : null;
  };
  const { values, x, valuesX = x, y, valuesY = y } = args;
  const width = firstOf(valuesX) ?? firstOf(values) ?? 1;
  // The height falls back to the width, but not the other way round: `x:[2, 3]` waits at 2 by 2,
  // and `y:[2, 3]` at 1 by 2.
  return { x: width, y: firstOf(valuesY) ?? firstOf(values) ?? width };
}

function sizesOf({
  values,
  x,
  valuesX = x,
  y,
  valuesY = y,
  dir,
}: ParamsOf<"cueScale">): ValueSource<Size> | null {
  // `toReversed` makes a copy, so the arguments keep their order for other readers. Patterns are
  // not reversed.
  const read = (written: CueValue | undefined) =>
    valuesOf(Number(dir) === -1 && Array.isArray(written) ? written.toReversed() : written);
  const across = read(values ?? valuesX);
  // A pattern draws for each side by itself.
  const down = read(values === undefined ? valuesY : isNode(values, "pattern") ? values : undefined);
  const sides = [across, down].filter((side) => side !== null);
  if (sides.length === 0) return null;
  // The longer side sets the length, and the shorter one starts over: `x:[1, 2], y:[1, 3, 5, 7]`
  // gives 1 by 1, 2 by 3, 1 by 5 and 2 by 7.
  const length = Math.max(...sides.map((side) => side.length));
  return {
    length,
    draw(index) {
      const width = across ? across.draw(index) : 1;
      const height = down ? down.draw(index) : width;
      const drawnWidth = toShare(width);
      // One draw serves both sides where they say the same.
      const drawnHeight = height === width ? drawnWidth : toShare(height);
      // One NaN makes the sum NaN, so a single side without a number is enough to give no size at
      // all.
      return Number.isFinite(drawnWidth + drawnHeight) ? { x: drawnWidth, y: drawnHeight } : null;
    },
  };
}

function toShare(value: CueValue): number {
  const drawn = evalMaybeRandom(value);
  // Only numbers and strings are converted. `Number` would make 0 of a null and 1 of true, which
  // would pass for real sizes.
  return typeof drawn === "number" || (typeof drawn === "string" && drawn !== "")
    ? Number(drawn)
    : Number.NaN;
}
