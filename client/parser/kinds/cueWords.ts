/** The words by which a text is known to be a cue. */
import { CUE_KINDS, type CueType, type ReservedWord } from "./cueKinds.ts";

const TYPES = Object.keys(CUE_KINDS) as CueType[];

/** What may open a cue on an element. The score takes `drag(…)` out of the text before it reads the others. */
export const CUE_WORDS: readonly string[] = [...TYPES.flatMap((type) => CUE_KINDS[type].words), "drag"];

/** Matches a text that begins with a cue, at its very first character and in any letter case. */
export const CUE_PREFIX_RE = new RegExp(`^(?:cue:)?(?:${CUE_WORDS.join("|")})\\s*\\(`, "i");

/** In older scores the id itself is the cue text. */
export function isCueId(id: string): boolean {
  return CUE_PREFIX_RE.test(id) || /^propagate\s*\(/.test(id);
}

/** The kind of cue that each word opens for the reader of cues. */
export const TYPE_BY_WORD: ReadonlyMap<string, CueType> = new Map(
  TYPES.flatMap((type) => wordsOf(type).map((word) => [word, type] as const)),
);

/** The words that are no ordinary ones, and whether that is so everywhere or only before a parenthesis. */
export const RESERVED_WORDS: ReadonlyMap<ReservedWord, "always" | "called"> = new Map(
  TYPES.flatMap((type) => {
    const { reserves } = CUE_KINDS[type];
    return reserves ? wordsOf(type).map((word) => [word as ReservedWord, reserves] as const) : [];
  }),
);

export function isReserved(word: string | undefined): boolean {
  return RESERVED_WORDS.has(word as ReservedWord);
}

function wordsOf(type: CueType): readonly string[] {
  const { words, innerWords = [] } = CUE_KINDS[type];
  return [...words, ...innerWords];
}

/** True for a name that `page(...)` could not read. Letter case does not matter, as in file names. */
export function isReservedPageName(name: string): boolean {
  return RESERVED_PAGE_NAMES.has(name.toLowerCase());
}

const RESERVED_PAGE_NAMES: ReadonlySet<string> = new Set(
  [
    ...[...RESERVED_WORDS].flatMap(([word, where]) => (where === "always" ? word : [])),
    "cue",
    "after",
    "choose",
    "true",
    "false",
    "inf",
  ].map((word) => word.toLowerCase()),
);
