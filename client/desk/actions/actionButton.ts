import { isScoreView } from "../../state/view.ts";
import { element } from "../../ui/element.ts";
import { pressedKey } from "../../ui/keyNames.ts";
import { keysOf } from "../../ui/keyTable.ts";
import { signPicture } from "../../ui/signPicture.ts";
import { onSwitched } from "../../ui/switches.ts";
import { type Action, perform } from "./action.ts";
import { ALL_ACTIONS } from "./actions.ts";

/** Lets the buttons of the bars do, say and show what the rows of their actions tell. */
export function wireActionButtons(actions: readonly Action[] = ALL_ACTIONS): void {
  for (const action of actions) {
    const button = action.isPossible?.() === false ? null : buttonOf(action);
    if (!button) continue;
    button.addEventListener("click", ({ shiftKey }) => void perform(action, { shiftKey, by: "button" }));
    const show = () => showAction(action, button);
    onSwitched(show);
    show();
    button.removeAttribute("data-needs");
  }
}

function buttonOf({ button: id, sign }: Action): HTMLElement | null {
  if (!id) return null;
  const placed = document.getElementById(id);
  if (placed || !sign) return placed;
  const made = element("button", { id, type: "button", class: "icon-button" }, signPicture(sign));
  document.querySelector("#top-bar .bar-group--tools")?.append(made);
  return made;
}

function showAction(action: Action, button: HTMLElement): void {
  const { label, tooltip = label, isOn } = action;
  const [key] = keysOf(action);
  const text = typeof tooltip === "string" ? tooltip : tooltip();
  // Only there the page has keys.
  button.title = key && isScoreView() ? `${text} (${pressedKey(key)})` : text;
  button.setAttribute("aria-label", button.title);
  if (isOn) button.classList.toggle("active", isOn());
  // One whose name tells what a press would do is no switch.
  if (isOn && typeof tooltip === "string") button.setAttribute("aria-pressed", String(isOn()));
  action.look?.(button);
}
