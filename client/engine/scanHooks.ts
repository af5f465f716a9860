import { makeListeners } from "../core/listeners.ts";
import { inWords } from "../score/drawnName.ts";
import { behaviourOf, type FoundCue, type ScanAnswer } from "./defineCue.ts";

/** What others than a cue's own kind want to know of the cues that are read, at a scan or one element at a time. */

const readings = makeListeners<[found: readonly FoundCue[]]>("[cue] Measuring failed:");
const scans = makeListeners<[root: Element]>("[cue] What follows a scan failed:");
const rules: ((found: FoundCue) => ScanAnswer)[] = [];

/**
 * Called at the start of each scan with all that it has found. Listeners that need boxes read them here, while nothing
 * is drawn yet: one layout then serves the whole scan.
 */
export const onMeasuring = readings.add;

/** Called after each scan, with the drawing, the part of it or the single element whose cues were read. */
export const onScanned = scans.add;

/** Called for every cue that its own kind has not taken. */
export function onAnyCueFound(rule: (found: FoundCue) => ScanAnswer): void {
  rules.push(rule);
}

export const announceMeasuring = readings.tell;

export const announceScan = scans.tell;

export function applyRules(found: FoundCue): ScanAnswer {
  let answer = guard(found, () => behaviourOf(found.cue.type)?.found?.(found));
  if (!answer) for (const rule of rules) answer = guard(found, rule) ?? answer;
  return answer;
}

/** Shows what is seen of a cue before it fires. If that fails or takes its time, the score opens all the same. */
export function prime(found: FoundCue): void {
  const priming = guard(found, () => behaviourOf(found.cue.type)?.prime?.(found));
  priming?.catch((error) => complain(found, error));
}

function guard<Answer>(found: FoundCue, task: (found: FoundCue) => Answer): Answer | undefined {
  try {
    return task(found);
  } catch (error) {
    complain(found, error);
    return undefined;
  }
}

function complain({ element, expression }: FoundCue, error: unknown): void {
  console.error(`[cue] ${inWords(element)}: ${expression} failed to register:`, error);
}
