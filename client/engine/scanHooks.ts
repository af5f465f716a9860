import { makeListeners } from "../core/listeners.ts";
import type { CueOf, CueType } from "../parser/ast.ts";

/**
 * What kinds of cue want to know of the score. A kind registers here, in its own file, and is told by the scan
 * of a drawing and by changes to single elements.
 */

/** A cue as a scan meets it. */
export interface FoundCue<Type extends CueType = CueType> {
  readonly element: Element;
  readonly expression: string;
  readonly cue: CueOf<Type>;
}

/** "taken" when something other than the playhead drives the cue from now on. */
export type ScanAnswer = "taken" | undefined;

type ScanRule<Type extends CueType = CueType> = (found: FoundCue<Type>) => ScanAnswer;
type Primer<Type extends CueType = CueType> = (found: FoundCue<Type>) => Promise<void> | undefined;

const rules = new Map<CueType | "any", ScanRule[]>();
const primers = new Map<CueType, Primer[]>();
const releases = makeListeners<[element: Element]>("[cue] What an element's cues had begun does not end:");
const readings = makeListeners<[found: readonly FoundCue[]]>("[cue] Measuring failed:");
const scans = makeListeners<[root: Element]>("[cue] What follows a scan failed:");

/** What a kind of cue does as soon as its score is there: a binding, a gesture, a drawing. */
export function onCueFound<Type extends CueType>(type: Type, rule: ScanRule<Type>): void {
  // The map's key is the tree's type, so a rule only ever meets its own kind.
  rules.set(type, [...(rules.get(type) ?? []), rule as unknown as ScanRule]);
}

/** As `onCueFound`, for every cue that its own kind has not taken. */
export function onAnyCueFound(rule: ScanRule): void {
  rules.set("any", [...(rules.get("any") ?? []), rule]);
}

/** Shows what is seen of a cue before it fires, such as a waveform. A scan waits for the promises. */
export function onCuePriming<Type extends CueType>(type: Type, primer: Primer<Type>): void {
  primers.set(type, [...(primers.get(type) ?? []), primer as unknown as Primer]);
}

/**
 * Called at the start of each scan with all that it has found. Whoever needs boxes reads them here, while nothing
 * is drawn yet: one layout then serves the whole scan.
 */
export const onMeasuring = readings.add;

/** Called after each scan, with the drawing, the part of it or the single element whose cues were read. */
export const onScanned = scans.add;

/** Called when an element's cues are taken away: whatever was built for them goes. */
export const onCuesReleased = releases.add;

export function applyRules(found: FoundCue): ScanAnswer {
  let answer: ScanAnswer;
  for (const rule of rules.get(found.cue.type) ?? []) answer = guard(found, rule) ?? answer;
  if (!answer) for (const rule of rules.get("any") ?? []) answer = guard(found, rule) ?? answer;
  return answer;
}

/** Its promises never fail: a display that cannot be shown keeps no score from opening. */
export function prime(found: FoundCue): Promise<void>[] {
  return (primers.get(found.cue.type) ?? []).flatMap(
    (primer) => guard(found, primer)?.catch((error) => complain(found, error)) ?? [],
  );
}

export const announceMeasuring = readings.tell;

export const announceScan = scans.tell;

export const announceRelease = releases.tell;

function guard<Answer>(found: FoundCue, task: (found: FoundCue) => Answer): Answer | undefined {
  try {
    return task(found);
  } catch (error) {
    complain(found, error);
    return undefined;
  }
}

function complain({ element, expression }: FoundCue, error: unknown): void {
  console.error(`[cue] <${element.localName} id="${element.id}"> ${expression} failed to register:`, error);
}
