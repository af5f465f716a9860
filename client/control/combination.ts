import type { Combination, LinkValue } from "../parser/ast.ts";
import { bindingSources } from "../parser/signalReferences.ts";
import { mapRange } from "./curves.ts";
import { pathOf, readNumber } from "./paramBus.ts";

/** Several signals folded into one value: the product of `mul(...)`, the sum of `add(...)`. */
export interface FoldedSignals {
  /** The paths of all terms, each once. */
  readonly paths: readonly string[];
  readonly value: number;
  /** Takes a new raw value of one path into the fold; undefined for one that has fallen silent. */
  update(path: string, raw: number | undefined): void;
}

/**
 * Folds signals. One that has not spoken yet leaves the result as it is. So does a combination within the combination while
 * all of its signals are silent.
 */
export function foldSignals(combination: Combination, min: number, max: number): FoldedSignals {
  const paths = [...new Set(pathsOf(combination))];
  const heard = new Map<string, number>();
  const update = (path: string, raw: number | undefined) => {
    if (raw === undefined) heard.delete(path);
    else heard.set(path, raw);
  };
  for (const path of paths) update(path, readNumber(path));
  return {
    paths,
    get value() {
      return Math.min(max, Math.max(min, fold(combination, heard)));
    },
    update,
  };
}

/** How a combination shows itself in place of a path: "a.t mul b.t". */
export function describeCombination(combination: Combination): string {
  return combination.terms
    .filter((term) => typeof term !== "number")
    .map((term) => (term.type === "combine" ? describeCombination(term) : pathOf(term)))
    .join(` ${combination.op} `);
}

function fold(combination: Combination, heard: ReadonlyMap<string, number>): number {
  const isProduct = combination.op === "mul";
  let result = isProduct ? 1 : 0;
  for (const term of combination.terms) {
    const value = typeof term === "number" ? term : readTerm(term, heard);
    if (value !== undefined) result = isProduct ? result * value : result + value;
  }
  return result;
}

function readTerm(term: LinkValue, heard: ReadonlyMap<string, number>): number | undefined {
  if (term.type === "combine") {
    const paths = pathsOf(term);
    const isSilent = paths.length > 0 && !paths.some((path) => heard.has(path));
    return isSilent ? undefined : fold(term, heard);
  }
  const raw = heard.get(pathOf(term));
  if (raw === undefined) return undefined;
  const [inMin, inMax] = term.inRange ?? [0, 1];
  const [outMin, outMax] = term.range ?? [0, 1];
  return mapRange(raw, inMin, inMax, outMin, outMax, term.curve);
}

function pathsOf(combination: Combination): string[] {
  return bindingSources(combination).map(pathOf);
}
