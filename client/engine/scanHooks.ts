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
const releaseListeners = new Set<(element: Element) => void>();
const readers = new Set<(found: readonly FoundCue[]) => void>();
const scanListeners = new Set<(root: Element) => void>();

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
export function onMeasuring(reader: (found: readonly FoundCue[]) => void): void {
  readers.add(reader);
}

/** Called after each scan, with the drawing, the part of it or the single element whose cues were read. */
export function onScanned(listener: (root: Element) => void): void {
  scanListeners.add(listener);
}

/** Called when an element's cues are taken away: whatever was built for them goes. */
export function onCuesReleased(listener: (element: Element) => void): void {
  releaseListeners.add(listener);
}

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

export function announceMeasuring(found: readonly FoundCue[]): void {
  tell(readers, found);
}

export function announceScan(root: Element): void {
  tell(scanListeners, root);
}

export function announceRelease(element: Element): void {
  tell(releaseListeners, element);
}

function tell<Subject>(listeners: ReadonlySet<(subject: Subject) => void>, subject: Subject): void {
  for (const listener of listeners) {
    try {
      listener(subject);
    } catch (error) {
      console.error("[cue] what follows a scan failed:", error);
    }
  }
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
  console.error(`[cue] <${element.localName} id="${element.id}"> ${expression} failed to register:`, error);
}
