import { send } from "../../core/room.ts";
import { storage } from "../../core/storage.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { resetAllAnimations } from "../resets.ts";

/** Forgets what performers have started, paused and switched, here and for whoever joins later. */
function resetAllAnimationStates(): void {
  resetAllAnimations();
  send("reset_all_states", {});
  storage.set("velmora.oscToggleState", null);
  console.log("[animShared] resetAllAnimationStates complete");
}

export function askToResetRoom(): void {
  const whatGoes = "What performers have started, paused and switched is forgotten, for everybody.";
  askFirst(`Reset all animations to initial state?\n${whatGoes}`, {
    Cancel() {},
    Reset() {
      resetAllAnimationStates();
      // Every cue is read anew.
      location.reload();
    },
  });
}
