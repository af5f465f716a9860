import { type Action, perform } from "./action.ts";
import { ALL_ACTIONS } from "./actions.ts";

/** Lets the buttons of the page do what their actions do, and shows them. */
export function wireActionButtons(actions: readonly Action[] = ALL_ACTIONS): void {
  for (const action of actions) {
    const button = action.button && document.getElementById(action.button);
    if (!button) continue;
    button.addEventListener("click", ({ shiftKey }) => void perform(action, { shiftKey, by: "button" }));
    button.removeAttribute("data-needs");
  }
}
