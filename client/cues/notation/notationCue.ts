import { onCueCheck } from "../../engine/checkCueTriggers.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { notationOf } from "./hosts.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import { renderNotationCue } from "./renderNotation.ts";

/** A notation is drawn as soon as its score is there; from then on its notes answer for themselves. */
defineCue("cueNotation", {
  found({ element, cue }) {
    renderNotationCue(element, cue);
    scopeOf(element).add(() => notationOf(element)?.group.remove());
    // An object named in `trig:` plays the notes as well, which is up to the rule for all such cues.
    return isObjectTrig(cue.params.trig) ? undefined : "taken";
  },
});
onCueCheck(checkNotationNoteTriggers);
