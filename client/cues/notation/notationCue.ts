import { onCueCheck } from "../checkCueTriggers.ts";
import { onCueFound, onCuesReleased } from "../cueRules.ts";
import { notationOf } from "./hosts.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import { renderNotationCue } from "./renderNotation.ts";

/** A notation is drawn as soon as its score is there; from then on its notes answer for themselves. */
onCueFound("cueNotation", ({ element, cue }) => {
  renderNotationCue(element, cue);
  return "taken";
});
onCuesReleased((element) => notationOf(element)?.group.remove());
onCueCheck(checkNotationNoteTriggers);
