import { splitParameters } from "../../../parser/cueParameters.ts";
import { CUE_KINDS, type CueType } from "../../../parser/kinds/cueKinds.ts";
import { namesOf } from "../../../parser/kinds/parameter.ts";

export interface MisspeltParameter {
  readonly name: string;
  readonly meant: string;
  /** Index of its first character in the cue. */
  readonly at: number;
}

/**
 * Cues take parameters of any name and pass over those that they do not know, so only a name that is nearly a known
 * one counts as a slip.
 */
export function misspeltParameters(cue: string, type: CueType): MisspeltParameter[] {
  const { parameters, takesOthers } = CUE_KINDS[type];
  const known = namesOf(parameters);
  const offered = Object.keys(parameters).filter((name) => !parameters[name]?.isQuiet);
  const start = cue.indexOf("(") + 1;
  return splitParameters(cue.slice(start, cue.lastIndexOf(")"))).flatMap((parameter) => {
    const [, name, value = ""] = /^(\w+)\s*:\s*(\w*)/.exec(parameter) ?? [];
    const starter = name === "trig" && STARTERS.find((one) => one !== value && isOneSlipFrom(value, one));
    if (starter)
      return [{ name: value, meant: starter, at: cue.indexOf(value, cue.indexOf(parameter, start) + 4) }];
    if (!name || takesOthers || known.some((one) => plain(one) === plain(name))) return [];
    const meant = offered.find((one) => one.length > 2 && isOneSlipFrom(name, one));
    return meant ? [{ name, meant, at: cue.indexOf(parameter, start) }] : [];
  });
}

/** Any other word is the name of an object. Shorter ones are too near to such names. */
const STARTERS = ["playhead", "manual"];

/** Most cues take either spelling. */
const plain = (name: string) => name.toLowerCase().replace("colour", "color");

/** One letter is missing, too many or another one, or two have changed places. */
function isOneSlipFrom(written: string, meant: string): boolean {
  let same = 0;
  while (same < meant.length && written[same] === meant[same]) same++;
  const [rest, left] = [written.slice(same), meant.slice(same)];
  return (
    rest.slice(1) === left ||
    rest === left.slice(1) ||
    rest.slice(1) === left.slice(1) ||
    (rest.slice(2) === left.slice(2) && rest[0] === left[1] && rest[1] === left[0])
  );
}
