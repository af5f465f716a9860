import type { CueAst, CueOf } from "./ast.ts";
import { readCue } from "./cueForms.ts";
import { withoutCopySuffix } from "./cueId.ts";
import { type Span, type Token, tokenize } from "./lexer.ts";
import { CueParseError, showPlace, TokenReader } from "./tokenReader.ts";

/** Trees by their text: a load asks for each several times, and many elements carry the same one. */
const trees = new Map<string, CueAst>();
const MOST_TREES = 10_000;

/** Where a tree has been read. */
export interface CueSource {
  readonly text: string;
  /** How often `trigger:` leads further into that cue. */
  readonly depth: number;
}

const sources = new WeakMap<CueAst, CueSource>();

/** By this another page finds the same cue; undefined for a tree that a script has built. */
export const sourceOf = (tree: CueAst): CueSource | undefined => sources.get(tree);

export function cueAt({ text, depth }: CueSource): CueAst | null {
  let tree = parseCueToAST(text);
  for (let step = 0; tree && step < depth; step++) tree = triggerOf(tree);
  return tree;
}

function triggerOf(tree: CueAst): CueAst | null {
  return tree.type === "cueButton" || tree.type === "cueUi" ? (tree.triggerAst ?? null) : null;
}

function noteSources(tree: CueAst, text: string): void {
  let depth = 0;
  for (let at: CueAst | null = tree; at; at = triggerOf(at)) sources.set(at, { text, depth: depth++ });
}

/** Where something stands that a cue could be read without, by the cue's text. */
const ignoredPlaces = new Map<string, string>();

/** Where a cue that has been read holds something without effect; undefined when it does not. */
export function ignoredPlaceIn(text: string): string | undefined {
  return ignoredPlaces.get(withoutCopySuffix(text));
}

/**
 * Reads one cue; null for a `use(` directive, which is none. A text that is not exactly one cue is logged and
 * throws a `CueParseError` with the message "Parsing failed".
 */
export function parseCueToAST(text: string): CueAst | null {
  const known = trees.get(text);
  if (known) return known;
  if (text.trimStart().startsWith("use(")) return null;
  const tree = readAloud(withoutCopySuffix(text));
  if (trees.size >= MOST_TREES) {
    trees.clear();
    ignoredPlaces.clear();
  }
  trees.set(text, tree);
  noteSources(tree, text);
  return tree;
}

/** Reads a `use(...)` directive; null, without a word, for any other text. */
export function parseUseDirective(text: string): CueOf<"cueUse"> | null {
  const directive = withoutCopySuffix(text.trim());
  const { tokens, dropped } = tokenize(directive);
  if (tokens[0]?.kind !== "use" || dropped.length > 0) return null;
  try {
    const { tree } = readTokens(directive, tokens);
    return tree.type === "cueUse" ? tree : null;
  } catch (error) {
    if (error instanceof CueParseError) return null;
    throw error;
  }
}

function readAloud(text: string): CueAst {
  try {
    const { tree, ignored } = readStrictly(text);
    if (ignored !== undefined) {
      const place = showPlace(text, ignored);
      console.warn("[CueDSL] Ignored", place);
      ignoredPlaces.set(text, place);
    }
    return tree;
  } catch (error) {
    if (error instanceof CueParseError) console.error("[CueDSL] ❌ Parse errors:", error.explanation);
    throw error;
  }
}

/** Reads one cue without a word in the log, for whoever is still writing it. What does not fit throws. */
export function readStrictly(text: string): {
  readonly tree: CueAst;
  /** Where something stands that the cue has no use for. */
  readonly ignored: number | undefined;
} {
  const { tokens, dropped } = tokenize(text);
  const [stray] = dropped;
  try {
    const { tree, firstUnused } = readTokens(text, tokens);
    return { tree, ignored: stray?.start ?? firstUnused };
  } catch (error) {
    if (error instanceof CueParseError && stray && stray.start < error.at) throw strayProblem(text, stray);
    throw error;
  }
}

/** What stands before the place at which reading stopped is mostly what led there: “curly quotes”, dur=2, Größe. */
function strayProblem(text: string, { start, end }: Span): CueParseError {
  const characters = text.slice(start, end);
  return new CueParseError(`${characters} can only stand between plain quotes, " or '`, text, start);
}

function readTokens(
  text: string,
  tokens: readonly Token[],
): { tree: CueAst; firstUnused: number | undefined } {
  const reader = new TokenReader(text, tokens);
  const tree = readCue(reader);
  if (reader.peek() !== undefined) reader.fail("nothing after the cue");
  return { tree, firstUnused: reader.firstUnused };
}
