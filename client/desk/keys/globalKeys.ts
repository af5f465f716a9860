import { modes } from "../../state/modes.ts";
import { keyOf } from "../../ui/keyTable.ts";
import { registerKeyContext } from "../../ui/pageKeys.ts";
import { type Action, isOff, perform } from "../actions/action.ts";
import { PAGE_KEYS } from "../actions/actions.ts";
import { fillShortcutList } from "./shortcutList.ts";

/** Lets the keys of the page's actions work, once the tool in the performer's hand has left them alone. */
export function initKeyboardShortcuts(): void {
  fillShortcutList();
  const answer = (event: KeyboardEvent, yields?: true) => {
    const action = PAGE_KEYS.get(keyOf(event));
    if (!action || action.always || action.yields !== yields) return false;
    return pressKeyOf(action, event);
  };
  const context = { priority: -1, isActive: () => true };
  registerKeyContext({ ...context, id: "page", handle: (event) => answer(event) });
  registerKeyContext({ ...context, id: "page-last", yields: true, handle: (event) => answer(event, true) });
}

/** In every window: keys that nothing else takes, wherever the focus is. */
export function initKeysOfAllWindows(): void {
  addEventListener("keydown", (event) => {
    if (!event.altKey || !event.shiftKey) return;
    // On some keyboards the letter with Alt is another sign.
    const letters = [event.key, event.code.replace(/^Key/, "")];
    const actions = letters.map((letter) => PAGE_KEYS.get(`Alt+Shift+${letter.toLowerCase()}`));
    const action = actions.find((one) => one?.always);
    if (!action) return;
    event.preventDefault();
    void perform(action, { shiftKey: true, by: "key" });
  });
}

/** Does what the action's key does, also for a pedal that has none. Answers whether the key has a use now. */
export function pressKeyOf(action: Action, { shiftKey = false, repeat = false } = {}): boolean {
  if (isOff(action)) return false;
  // A key that is held down would start and stop the room thirty times a second.
  if ((modes.transportControlsDisabled && action.locked === "rests") || (repeat && !action.repeats))
    return true;
  void perform(action, { shiftKey, by: "key" });
  console.log(`[shortcuts] ${action.key} → ${action.label}`);
  return true;
}
