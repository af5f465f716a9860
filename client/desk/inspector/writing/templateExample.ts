import { cuesIn } from "../../../parser/cueId.ts";
import { applyPlaceholders, readTemplate } from "../../../score/macros/propagateTemplate.ts";

/** What one member of a group could get by its template; empty for a text without one that can be read. */
export function templateExample(text: string): string {
  const template = cuesIn(text).find((cue) => /^propagate\s*\(/.test(cue));
  const read = template === undefined ? "" : readTemplate(template);
  if (typeof read === "string") return "";
  return read.cues.map((cue) => applyPlaceholders(cue, read.args)).join(" ");
}
