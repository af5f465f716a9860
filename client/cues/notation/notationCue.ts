import { onCueCheck } from "../checkCueTriggers.ts";
import { onCueFound } from "../cueRules.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import { renderNotationCue } from "./renderNotation.ts";

/** A notation is drawn as soon as its score is there; from then on its notes answer for themselves. */
onCueFound("cueNotation", ({ element, cue }) => {
  renderNotationCue(element, cue);
  return "taken";
});
onCueCheck(checkNotationNoteTriggers);
