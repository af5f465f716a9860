import { CUE_PREFIX_RE } from "../../common/cueKeywords.ts";
import { beginGraphScan, collectGraphEdges } from "../control/connectionGraph.ts";
import { reportUnresolvedRefs } from "../control/refs.ts";
import type { CueAst, CueOf, CueType } from "../parser/ast.ts";
import { splitCueId } from "../parser/cueId.ts";
import { parseCueToAST } from "../parser/parseCue.ts";
import { CueParseError } from "../parser/tokenReader.ts";
import { measureSpan, readScoreRuler } from "../score/worldCoords.ts";
import type { CueEntry } from "../state/cueState.ts";
import { readCueText } from "./cueText.ts";

/** A cue as the scan meets it. */
export interface FoundCue<Type extends CueType = CueType> {
  readonly element: Element;
  readonly expression: string;
  readonly cue: CueOf<Type>;
}

/** "taken" when something other than the playhead drives the cue from now on. */
export type ScanAnswer = "taken" | undefined;

type ScanRule = (found: FoundCue) => ScanAnswer | Promise<void>;

const kindRules = new Map<CueType, ScanRule[]>();
const generalRules: ScanRule[] = [];

/**
 * What a kind of cue needs as soon as its score is mounted: a display, a binding, a gesture. A promise is waited
 * for at the end of the scan.
 */
export function onCueFound<Type extends CueType>(
  type: Type,
  rule: (found: FoundCue<Type>) => ScanAnswer | Promise<void>,
): void {
  // The map's key is the tree's type, so a rule only ever meets its own kind.
  kindRules.set(type, [...(kindRules.get(type) ?? []), rule as unknown as ScanRule]);
}

/** As `onCueFound`, for every kind, after the rules of the kind itself. */
export function onAnyCueFound(rule: ScanRule): void {
  generalRules.push(rule);
}

/**
 * Finds the cues in a freshly mounted drawing and adds those that the playhead fires to the list. A second scan
 * of the same drawing adds nothing that is there already.
 */
export async function assignCues(root: Element, list: CueEntry[] = []): Promise<CueEntry[]> {
  const found = findCues(root);
  const places = measureHomes(found);
  const held = new Set(list.map(({ id, element }) => keyOf(element, id)));
  const occurrences = new Map<string, number>();
  const waiting: Promise<void>[] = [];
  beginGraphScan(root);
  for (const { element, expression, cue } of found) collectGraphEdges(element, expression, cue);

  for (const [index, cue] of found.entries()) {
    if (applyRules(cue, waiting) === "taken") continue;
    const { element, expression: id } = cue;
    const key = keyOf(element, id);
    if (held.has(key)) continue;
    held.add(key);
    const count = (occurrences.get(id) ?? 0) + 1;
    occurrences.set(id, count);
    list.push({
      id,
      key: count === 1 ? id : `${id}#${count}`,
      homeWorldX: places[index] ?? null,
      ast: cue.cue,
      element,
      triggered: false,
    });
  }
  await Promise.all(waiting);
  reportUnresolvedRefs();
  return list;
}

function findCues(root: Element): FoundCue[] {
  const found: FoundCue[] = [];
  for (const element of root.querySelectorAll("*")) {
    const text = readCueText(element);
    if (!text) continue;
    for (const expression of splitCueId(text)) {
      const cue = CUE_PREFIX_RE.test(expression) ? readCue(element, expression) : null;
      if (cue && cue.type !== "cueButton") found.push({ element, expression, cue });
    }
  }
  return found;
}

function readCue(element: Element, expression: string): CueAst | null {
  try {
    return parseCueToAST(expression);
  } catch (error) {
    const problem = error instanceof CueParseError ? error.explanation : error;
    console.warn(`[cue] <${element.localName} id="${element.id}"> does not parse: ${problem}`);
    return null;
  }
}

/** All boxes are read before any rule writes: one layout serves the whole scan. */
function measureHomes(found: readonly FoundCue[]): (number | undefined)[] {
  const ruler = readScoreRuler();
  return ruler ? found.map(({ element }) => measureSpan(element, ruler).start) : [];
}

function applyRules(found: FoundCue, waiting: Promise<void>[]): ScanAnswer {
  for (const rule of [...(kindRules.get(found.cue.type) ?? []), ...generalRules]) {
    try {
      const answer = rule(found);
      if (answer === "taken") return answer;
      if (answer) waiting.push(answer.catch((error) => complain(found, error)));
    } catch (error) {
      complain(found, error);
    }
  }
  return undefined;
}

function complain({ element, expression }: FoundCue, error: unknown): void {
  console.error(`[cue] <${element.localName} id="${element.id}"> ${expression} failed to register:`, error);
}

const elementNumbers = new WeakMap<Element, number>();
let lastNumber = 0;

/** One element may carry several expressions, and several elements the same one. */
function keyOf(element: Element, expression: string): string {
  let number = elementNumbers.get(element);
  if (number === undefined) {
    number = ++lastNumber;
    elementNumbers.set(element, number);
  }
  return `${number} ${expression}`;
}
