import { CUE_PREFIX_RE, CUE_WORDS } from "../../parser/kinds/cueWords.ts";
import { isTypedInDoubt } from "../../parser/typedAsId.ts";
import { likelyMeant } from "./likelyMeant.ts";

/** What to say to a text that begins with no cue, and which one was probably meant. */
export function strangeCue(text: string): string {
  if (isTypedInDoubt(text))
    return `“${text}” was a cue before the drawing program put _ for some of its signs. Write it in the cue editor`;
  if (text.startsWith(")")) return "a parenthesis too many";
  const word = /^\w+/.exec(text)?.[0] ?? "";
  const meant = likelyMeant(word, [...CUE_WORDS, "propagate"]);
  if (/^\w+\s+\(/.test(text) && CUE_PREFIX_RE.test(text))
    return `“${text}” counts as a name. For a cue, write ${word}(…) without a blank`;
  if (meant && meant === word) return `parentheses stand around what a cue is told: ${word}(…)`;
  const advice = meant ? `. Do you mean “${meant}”?` : "";
  return `no cue begins like "${text.slice(0, 40)}"${advice}`;
}
