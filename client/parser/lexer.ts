import type { ReservedWord } from "./kinds/cueKinds.ts";
import { RESERVED_WORDS } from "./kinds/cueWords.ts";

/**
 * Cuts cue text into tokens. Characters that begin no token are left out and listed in `dropped`.
 *
 * Most cue names are tokens of their own only where a cue may stand, so that composers can use them as
 * ordinary words: `follow(adc.amp)`, `mode:fade-in`, `color:red`.
 */
export function tokenize(text: string): Lexed {
  const tokens: Token[] = [];
  const dropped: Span[] = [];
  const lastSlash = text.lastIndexOf("/");
  let at = 0;
  while (at < text.length) {
    const space = matchAt(SPACE, text, at);
    if (space) {
      at += space.length;
      continue;
    }
    const isAfterNumber = tokens.at(-1)?.kind === "NumberLiteral";
    const token = tokenAt(text, at, { isAfterNumber, mayBePath: at <= lastSlash });
    if (token) tokens.push(token);
    else drop(dropped, at);
    at += token?.image.length ?? 1;
  }
  return { tokens, dropped };
}

export interface Lexed {
  readonly tokens: readonly Token[];
  readonly dropped: readonly Span[];
}

export interface Token {
  readonly kind: TokenKind;
  /** The characters as written. */
  readonly image: string;
  /** Index of the first character in the text. */
  readonly start: number;
}

/** From the first character to the one after the last. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

export type TokenKind =
  /** The name of a cue, for itself. */
  | ReservedWord
  | (typeof OTHER_WORDS)[number][1]
  | (typeof PUNCTUATION)[number][1]
  | (typeof LITERALS)[number][0]
  | "OscAddr"
  | "Cue"
  /** The letter x as the sign of a size, `640x360`, or as the name of a parameter. */
  | "XParam"
  /** A signal compared with a number: `fader1.t>0.7`. */
  | "Condition"
  | "Identifier";

const OTHER_WORDS = [
  ["after", "After"],
  ["Pseq", "PatternName"],
  ["Prand", "PatternName"],
  ["Pxrand", "PatternName"],
  ["Pshuf", "PatternName"],
  ["Pscale", "PatternName"],
  ["Pevery", "PatternName"],
  ["Pchoose", "PatternName"],
  ["true", "True"],
  ["false", "False"],
] as const;

const PUNCTUATION = [
  ["(", "LParen"],
  [")", "RParen"],
  ["{", "LBrace"],
  ["}", "RBrace"],
  ["[", "LBracket"],
  ["]", "RBracket"],
  [":", "Colon"],
  [",", "Comma"],
  ["@", "At"],
] as const;

/** Tried in this order: a range before the number that it begins with. */
const LITERALS = [
  ["HexColor", /#[\da-f]{3,8}/iy],
  ["RangeLiteral", /(?:\d+(?:\.\d+)?|\.\d+)-(?:\d+(?:\.\d+)?|\.\d+)/y],
  ["NumberLiteral", /[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y],
  ["StringLiteral", /"[^"]*"|'[^']*'/y],
  ["NoteLiteral", /~[a-g][#b]?-?\d+(?:[+-]\d+)?|[a-g]#-?\d+(?:[+-]\d+)?|~(?:r|rest|m\d+(?:\.\d+)?)\b/iy],
] as const;

const WORD_KINDS: ReadonlyMap<string, TokenKind> = new Map<string, TokenKind>([
  ...OTHER_WORDS,
  ...[...RESERVED_WORDS.keys()].map((word) => [word, word] as const),
]);
const PUNCTUATION_KINDS: ReadonlyMap<string, TokenKind> = new Map(PUNCTUATION);

/** Names of cues only when "(" follows; ordinary words otherwise. */
const NEED_PARENTHESIS: ReadonlySet<TokenKind> = new Set(
  [...RESERVED_WORDS].flatMap(([word, where]) => (where === "called" ? word : [])),
);

const SPACE = /\s+/y;
const SLASH_PATH = /\/?\w[\w.{}-]*(?:\/[\w.{}-]+)+|\/\w[\w.{}-]*/y;
const WORD = /[a-z_]\w*/iy;
const LONG_WORD = /[a-z_][\w.-]*/iy;
const SIZE_SIGN = /^x\d*$/;
const COLON = /\s*:/y;
const PARENTHESIS = /\s*\(/y;
const COMPARED = /\s*(?:[<>]=?|[=!]=)\s*[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y;

interface Surroundings {
  readonly isAfterNumber: boolean;
  readonly mayBePath: boolean;
}

function tokenAt(text: string, start: number, { isAfterNumber, mayBePath }: Surroundings): Token | null {
  const mark = PUNCTUATION_KINDS.get(text.charAt(start));
  if (mark) return { kind: mark, image: text.charAt(start), start };
  const path = mayBePath && matchAt(SLASH_PATH, text, start);
  if (path) return { kind: "OscAddr", image: path, start };
  const word = matchAt(WORD, text, start);
  if (!word) return literalAt(text, start);
  // "45x24" is a size: its x belongs to the number before it, not to a word of its own.
  if (isAfterNumber && SIZE_SIGN.test(word)) return { kind: "XParam", image: "x", start };
  return wordAt(text, start, word);
}

function wordAt(text: string, start: number, word: string): Token {
  const longWord = matchAt(LONG_WORD, text, start);
  if (longWord === "cue") return { kind: "Cue", image: word, start };
  if (longWord === "x" && matchAt(COLON, text, start + 1)) return { kind: "XParam", image: word, start };
  const keyword = WORD_KINDS.get(word);
  if (keyword && longWord === word) {
    const called = !NEED_PARENTHESIS.has(keyword) || matchAt(PARENTHESIS, text, start + word.length);
    if (called) return { kind: keyword, image: word, start };
  }
  if (text.charAt(start + 1) === "#") {
    const note = literalAt(text, start);
    if (note) return note;
  }
  const comparison = matchAt(COMPARED, text, start + longWord.length);
  return { kind: comparison ? "Condition" : "Identifier", image: longWord + comparison, start };
}

function literalAt(text: string, start: number): Token | null {
  for (const [kind, pattern] of LITERALS) {
    const image = matchAt(pattern, text, start);
    if (image) return { kind, image, start };
  }
  return null;
}

/** What a sticky pattern matches at one place; the empty text when it does not. */
function matchAt(pattern: RegExp, text: string, at: number): string {
  pattern.lastIndex = at;
  return pattern.test(text) ? text.slice(at, pattern.lastIndex) : "";
}

function drop(dropped: Span[], at: number): void {
  const run = dropped.at(-1);
  if (run?.end === at) dropped[dropped.length - 1] = { ...run, end: at + 1 };
  else dropped.push({ start: at, end: at + 1 });
}
