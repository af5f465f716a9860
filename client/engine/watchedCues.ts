import type { CueAst } from "../parser/ast.ts";
import { readWord } from "../parser/cueParameter.ts";
import { parseCondition } from "../parser/signalReferences.ts";
import { isObjectTrig } from "../parser/trigModes.ts";

/**
 * Whether the playhead watches a cue, to fire it or to take it back, also after a click. Otherwise its `trig:` names
 * something else, or it marks a speed.
 */
export function isWatched(cue: CueAst, expression: string): boolean {
  if (cue.type === "cueButton" || isSpeedMarker(cue, expression)) return false;
  const trig = readWord(cue, "trig");
  switch (trig) {
    case undefined:
      return true;
    case "manual":
    case "none":
      return false;
    case "auto":
      return cue.type !== "cueZoom" && cue.type !== "cueUi";
    default:
      return !isObjectTrig(trig) && !parseCondition(trig)?.op;
  }
}

/** `speed(1.5)`, a mark that holds from its place on; with a `dur` it is a ramp, which fires like any cue. */
export function isSpeedMarker(cue: CueAst, expression: string): boolean {
  return cue.type === "cueSpeed" && cue.dur === null && /^(?:cue:)?speed\s*\(\s*-?[\d.]/i.test(expression);
}
