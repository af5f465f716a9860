import { awaitObject } from "../../animation/probes/objectTriggerCues.ts";
import { onCueCheck } from "../../engine/checkCueTriggers.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { notationOf, removeNotation } from "./hosts.ts";
import { playNote } from "./notes.ts";
import { checkNotationNoteTriggers } from "./playheadPass.ts";
import { renderNotationCue } from "./renderNotation.ts";

/** A notation is drawn as soon as its score is there; from then on its notes answer for themselves. */
defineCue("cueNotation", {
  readsDrawing: true,
  found(found) {
    const { element, cue } = found;
    renderNotationCue(element, cue);
    scopeOf(element).add(() => removeNotation(element));
    const notes = () => notationOf(element)?.notes ?? [];
    // An object named in `trig:` plays the notes as well.
    awaitObject(found, () =>
      notes().map((note) => ({ element: note.element, fire: () => playNote(note, "probe") })),
    );
    return "taken";
  },
});
onCueCheck(checkNotationNoteTriggers);
