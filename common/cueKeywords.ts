/**
 * The cue names by which a text on an element is known to be a cue. The scan, the server's id normaliser and
 * the upkeep notice ask `CUE_PREFIX_RE`; the rule for page names asks `isReservedPageName`.
 */
export const CUE_KEYWORDS = [
  "adc",
  "random",
  "oscCtrl",
  "osc",
  "midi",
  "controlXY",
  "ui",
  "video",
  "image",
  "scale",
  "scaleXY",
  "rotate",
  "trans",
  "color",
  "o2p",
  "page",
  "text",
  "fade",
  "pause",
  "pin",
  "speed",
  "audio",
  "audioPool",
  "audioImpulse",
  "synth",
  "nav",
  "stop",
  "stopwatch",
  "button",
  "metro",
  "metronome",
  "ext",
  "notation",
  "drag",
  "draw",
  "zoom",
  "oscOut",
  "display",
] as const;

/** Matches a text that begins with a cue, at its very first character and in any letter case. */
export const CUE_PREFIX_RE = new RegExp(`^(?:cue:)?(?:${CUE_KEYWORDS.join("|")})\\s*\\(`, "i");

/** True for a name that `page(...)` could not read. Letter case does not matter, as in file names. */
export function isReservedPageName(name: string): boolean {
  return RESERVED_PAGE_NAMES.has(name.toLowerCase());
}

/** Cue names that are ordinary words unless "(" follows them, so a page may bear them. */
const ORDINARY_WORDS: ReadonlySet<string> = new Set([
  "adc",
  "color",
  "display",
  "drag",
  "draw",
  "image",
  "metro",
  "metronome",
  "oscOut",
  "random",
  "speed",
  "zoom",
]);

const RESERVED_PAGE_NAMES: ReadonlySet<string> = new Set(
  [
    ...CUE_KEYWORDS.filter((keyword) => !ORDINARY_WORDS.has(keyword)),
    "oscCtrlNode",
    "cue",
    "after",
    "choose",
    "true",
    "false",
    "inf",
  ].map((word) => word.toLowerCase()),
);
