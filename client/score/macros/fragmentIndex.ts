import { NamedDraws } from "../../../common/seededRandom.ts";
import type { CueValue, PatternValue } from "../../parser/ast.ts";
import { withSingleSteps } from "../../parser/patternGenerator.ts";

/** Next step of each stepping pattern: placeholders that say the same walk through one list together. */
const cursors = new Map<string, number>();
/** By folder: all screens draw the same fragments, one placeholder after the other. */
const draws = new NamedDraws();

export function resetFragmentCursors(): void {
  cursors.clear();
  draws.clear();
}

/** The index of the file that a placeholder shows, of `count`. `folder` keeps apart equal patterns on different folders. */
export function resolveFolderIndex(
  index: CueValue | undefined,
  count: number,
  folder: string,
  random: () => number = draws.of(folder),
): number {
  if (!(count >= 1)) return 0;
  if (typeof index === "number") return wrap(index, count);
  if (typeof index !== "object" || index === null || !("type" in index)) return 0;
  if (index.type === "funcCall" && "args" in index && Array.isArray(index.args)) {
    const [from, to] = [Number(index.args[0] ?? 0), Number(index.args[1] ?? count - 1)];
    const low = Math.min(from, to);
    return wrap(low + Math.floor(random() * (Math.max(from, to) - low + 1)), count);
  }
  return isPattern(index) ? wrap(patternStep(index, folder, random), count) : 0;
}

function patternStep(pattern: PatternValue, folder: string, random: () => number): number {
  const values = withSingleSteps(pattern).values.filter((value) => typeof value === "number");
  if (values.length === 0) return 0;
  if (Number.isFinite(pattern.repeats) && !Array.isArray(pattern.values[0])) {
    const written = [...values, pattern.repeats].join(",");
    console.warn(
      `[use] ${pattern.name}(…, ${pattern.repeats}) — a trailing number is a repeat count, not an index. ` +
        `Write ${pattern.name}(${written},inf) to select from all of them.`,
    );
  }
  if (/^px?rand$/i.test(pattern.name)) return values[Math.floor(random() * values.length)]!;
  const key = `${folder}|${textOf(pattern)}`;
  const step = cursors.get(key) ?? 0;
  cursors.set(key, step + 1);
  return values[step % values.length]!;
}

/** The nearest whole number, halves up, brought into 0 to `count` - 1 from either side; no number is 0. */
function wrap(value: number, count: number): number {
  const nearest = Number.isFinite(value) ? Math.round(value) : 0;
  return ((nearest % count) + count) % count;
}

/** A text that is the same for equal values alone; JSON by itself knows no infinity. */
function textOf(value: CueValue): string {
  return JSON.stringify(value, (_, part) => (part === Number.POSITIVE_INFINITY ? { infinity: true } : part));
}

function isPattern(value: object): value is PatternValue {
  return "type" in value && value.type === "pattern";
}
