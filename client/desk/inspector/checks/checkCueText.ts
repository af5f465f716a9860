import { isMisspelt } from "../../../engine/cueText.ts";
import { parseUseDirective, readStrictly } from "../../../parser/parseCue.ts";
import { CueParseError, showPlace } from "../../../parser/tokenReader.ts";
import { isDragToken } from "../../../score/dragToken.ts";
import { applyPlaceholders, readTemplate } from "../../../score/macros/propagateTemplate.ts";
import { cuePlaces } from "./cuePlaces.ts";
import { misspeltParameters } from "./misspeltParameters.ts";
import { doubtfulRounds } from "./patternRounds.ts";

export interface CueComplaint {
  readonly text: string;
  /** Index of the character that it is about. */
  readonly at: number;
  /** The cue would never fire; else it only has something in it that does nothing. */
  readonly isFatal: boolean;
}

/** What the reader of cues would say to an element's text. */
export function checkCueText(text: string): CueComplaint[] {
  return cuePlaces(text).flatMap(({ cue, start }) =>
    checkCue(cue).map((complaint) => ({ ...complaint, at: start + complaint.at })),
  );
}

function checkCue(cue: string): CueComplaint[] {
  const fatal = (text: string, at = 0) => [{ text, at, isFatal: true }];
  const isOpen = cue.split("(").length > cue.split(")").length;
  if (isOpen && (isDragToken(cue) || /^propagate\s*\(/.test(cue)))
    return fatal("a parenthesis is not closed", cue.length - 1);
  if (isDragToken(cue)) return [];
  if (/^propagate\s*\(/.test(cue)) {
    const template = readTemplate(cue);
    if (typeof template === "string") return fatal(template);
    // Places in a filled template are none in what was written.
    const filled = template.cues.map((part) => applyPlaceholders(part, template.args)).join(" ");
    return checkCueText(filled).map((complaint) => ({ ...complaint, at: 0 }));
  }
  if (/^reuse\s*\(/.test(cue)) return [];
  if (/^use\s*\(/.test(cue)) return parseUseDirective(cue) ? [] : fatal("malformed use()");
  if (isMisspelt(cue)) return fatal(`no cue begins like "${cue.slice(0, 40)}"`);
  try {
    const { tree, ignored } = readStrictly(cue);
    const doubtful = doubtfulRounds(cue);
    if (doubtful) return [{ ...doubtful, isFatal: false }];
    if (ignored === undefined)
      return misspeltParameters(cue, tree.type).map(({ name, meant, at }) => ({
        text: `“${name}” has no effect. Do you mean “${meant}”?`,
        at,
        isFatal: false,
      }));
    return [{ text: `Without effect, ${showPlace(cue, ignored)}`, at: ignored, isFatal: false }];
  } catch (error) {
    if (!(error instanceof CueParseError)) throw error;
    const { at, explanation } = error;
    const [, decimal] = /(\d+,)$/.exec(cue.slice(0, at)) ?? [];
    const [places] = /^\d+/.exec(cue.slice(at)) ?? [];
    return decimal && places
      ? fatal(`decimals have a point: ${decimal.replace(",", ".")}${places}`, at - 1)
      : fatal(explanation, at);
  }
}
