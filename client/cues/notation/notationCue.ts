import { onCueCheck } from "../../engine/checkCueTriggers.ts";
import { onCueFound, onCuesReleased } from "../../engine/scanHooks.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import { notationOf } from "./hosts.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import { renderNotationCue } from "./renderNotation.ts";

/** A notation is drawn as soon as its score is there; from then on its notes answer for themselves. */
onCueFound("cueNotation", ({ element, cue }) => {
  renderNotationCue(element, cue);
  // An object named in `trig:` plays the notes as well, which is up to the rule for all such cues.
  return isObjectTrig(cue.params.trig) ? undefined : "taken";
});
onCuesReleased((element) => notationOf(element)?.group.remove());
onCueCheck(checkNotationNoteTriggers);
