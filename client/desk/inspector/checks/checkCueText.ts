import { isMisspelt } from "../../../engine/cueText.ts";
import { slipsIn } from "../../../engine/slips/slipsIn.ts";
import { strangeCue } from "../../../engine/slips/strangeCue.ts";
import { whyUnreadable } from "../../../engine/slips/whyUnreadable.ts";
import { parseUseDirective } from "../../../parser/parseCue.ts";
import { CueParseError } from "../../../parser/tokenReader.ts";
import { isDragToken } from "../../../score/dragToken.ts";
import { applyPlaceholders, readTemplate } from "../../../score/macros/propagateTemplate.ts";
import { cuePositions } from "./cuePositions.ts";

export interface CueComplaint {
  readonly text: string;
  /** Index of the character that it is about. */
  readonly at: number;
  /** The cue would never fire; else it only has something in it that does nothing. */
  readonly isFatal: boolean;
}

/** What the reader of cues would say to an element's text. */
export function checkCueText(text: string): CueComplaint[] {
  return cuePositions(text).flatMap(({ cue, start }) =>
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
  if (isMisspelt(cue)) return fatal(strangeCue(cue));
  try {
    return slipsIn(cue).map((slip) => ({ ...slip, isFatal: false }));
  } catch (error) {
    if (!(error instanceof CueParseError)) throw error;
    const { text, at } = whyUnreadable(error);
    return fatal(text, at);
  }
}
