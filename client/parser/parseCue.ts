import type { CueAst, CueOf } from "./ast.ts";
import { readCue } from "./cueForms.ts";
import { withoutCopySuffix } from "./cueId.ts";
import { type Span, type Token, tokenize } from "./lexer.ts";
import { CueParseError, showPlace, TokenReader } from "./tokenReader.ts";
import type { WrittenCue } from "./writtenValue.ts";

/** What has been read, by its text: a load asks for each several times, and many elements carry the same one. */
const readings = new Map<string, Reading>();
const MOST_READINGS = 10_000;

export interface Reading {
  readonly tree: CueAst;
  /** Where something stands that the cue has no use for. */
  readonly ignored: number | undefined;
  /** The cue as it was written, after those that stand in it. */
  readonly cues: readonly WrittenCue[];
}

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

/** The cue that a button, or a press on a shape, starts. */
export function triggerOf(tree: CueAst): CueAst | null {
  return tree.type === "cueButton" || tree.type === "cueUi" ? (tree.triggerAst ?? null) : null;
}

function noteSources(tree: CueAst, text: string): void {
  let depth = 0;
  for (let at: CueAst | null = tree; at; at = triggerOf(at)) sources.set(at, { text, depth: depth++ });
}

/**
 * Reads one cue; null for a `use(` directive, which is none. A text that is not exactly one cue is logged and
 * throws a `CueParseError` with the message "Parsing failed".
 */
export function parseCueToAST(text: string): CueAst | null {
  const known = readings.get(text);
  if (known) return known.tree;
  if (text.trimStart().startsWith("use(")) return null;
  const reading = readAloud(withoutCopySuffix(text));
  if (readings.size >= MOST_READINGS) readings.clear();
  readings.set(text, reading);
  noteSources(reading.tree, text);
  return reading.tree;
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

function readAloud(text: string): Reading {
  try {
    const reading = readStrictly(text);
    if (reading.ignored !== undefined) console.warn("[CueDSL] Ignored", showPlace(text, reading.ignored));
    return reading;
  } catch (error) {
    if (error instanceof CueParseError) console.error("[CueDSL] ❌ Parse errors:", error.explanation);
    throw error;
  }
}

/** Reads one cue without a word in the log, while somebody is still writing it. What does not fit throws. */
export function readStrictly(text: string): Reading {
  const known = readings.get(text);
  if (known) return known;
  const { tokens, dropped } = tokenize(text);
  const [stray] = dropped;
  try {
    const { tree, firstUnused, cues } = readTokens(text, tokens);
    return { tree, ignored: stray?.start ?? firstUnused, cues };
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

function readTokens(text: string, tokens: readonly Token[]) {
  const reader = new TokenReader(text, tokens);
  const tree = readCue(reader);
  if (reader.peek() !== undefined) reader.fail("nothing after the cue");
  return { tree, firstUnused: reader.firstUnused, cues: reader.cues };
}
