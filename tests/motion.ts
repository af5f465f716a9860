import type { Page } from "playwright-core";

/** Where a run was in each frame: ms of the machine's clock, and its phase. */
type Track = readonly (readonly [at: number, phase: number])[];

/** What moved on a page, by uid. */
export type Motion = Readonly<Record<string, Track>>;

/** How far apart, in ms, two pages may have shown the same and still be compared. */
const FARTHEST_MS = 200;
const LONG_FRAME_MS = 50;

/** Watches all that runs on a page for as many ms. */
export function watchMotion(page: Page, ms: number): Promise<Motion> {
  return page.evaluate(async (time) => {
    interface Entry {
      readonly uid: string;
      readonly cfg: { readonly _anim: { getPhase(): number } | null; readonly _armState: string };
    }
    const tracks: Record<string, [number, number][]> = {};
    for (const end = performance.now() + time; performance.now() < end; ) {
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const at = performance.timeOrigin + Number(Reflect.get(globalThis, "lastAnimationFrameTime"));
      const entries: Entry[] = Object.values(Reflect.get(globalThis, "velmoraAnimRegistry"));
      for (const { uid, cfg } of entries) {
        if (!cfg._anim || cfg._armState !== "running") continue;
        tracks[uid] ??= [];
        tracks[uid].push([at, cfg._anim.getPhase()]);
      }
    }
    return tracks;
  }, ms);
}

/** By how many ms one of two pages was behind or ahead of the other at worst; Infinity where only one moves. */
export function apart(one: Motion, other: Motion): number {
  const uids = new Set([...Object.keys(one), ...Object.keys(other)]);
  return Math.max(0, ...[...uids].map((uid) => lag(one[uid] ?? [], other[uid] ?? [])));
}

function lag(track: Track, other: Track): number {
  let [worst, compared] = [0, 0];
  let [begin, here] = [0, 0];
  for (const [at, phase] of track) {
    while (other[begin + 1] && other[begin + 1]![0] < at - FARTHEST_MS) begin++;
    while (other[here + 1] && other[here + 1]![0] <= at) here++;
    const [before, after] = [other[here]?.[0], other[here + 1]?.[0]];
    if (before === undefined || after === undefined || before > at) continue;
    // While a page shows nothing new, there is nothing to compare.
    if (after - before > LONG_FRAME_MS) continue;
    let nearest = Number.POSITIVE_INFINITY;
    for (let index = begin; other[index + 1] && other[index]![0] < at + FARTHEST_MS; index++)
      nearest = Math.min(nearest, Math.abs(meeting(phase, other[index]!, other[index + 1]!) - at));
    worst = Math.max(worst, nearest);
    compared += 1;
  }
  return compared > 0 ? worst : Number.POSITIVE_INFINITY;
}

/** When a run was at a phase, by two of its frames; Infinity when it was not. It may turn just outside of them. */
function meeting(phase: number, [from, before]: Track[number], [to, after]: Track[number]): number {
  const part = shorterGap(before, phase);
  if (Math.abs(part) < 1e-6) return from;
  const moment = from + (part / shorterGap(before, after)) * (to - from);
  return moment > from - LONG_FRAME_MS && moment < to + LONG_FRAME_MS ? moment : Number.POSITIVE_INFINITY;
}

/** Phases go round: from 0.9 to 0.1 it is 0.2. */
function shorterGap(from: number, to: number): number {
  return to - from - Math.round(to - from);
}
