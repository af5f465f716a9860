import { onMessage, send } from "../../core/room.ts";
import { askFirst } from "../../ui/askFirst.ts";
import { resetAllAnimations } from "../resets.ts";
import { forgetToggles } from "../toggles/toggles.ts";

/** Forgets what performers have started, paused and switched, for everybody. */
function resetAllAnimationStates(): void {
  resetAllAnimations();
  forgetToggles();
  send("reset_all_states", {});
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

onMessage("reset_all_states", () => {
  resetAllAnimations("everybody");
  forgetToggles();
});
