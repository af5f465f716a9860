import { modes } from "../../state/modes.ts";
import { registerKeyContext } from "../../ui/pageKeys.ts";
import { ACTIONS, type Action, isOff, perform } from "../actions.ts";
import { fillShortcutList } from "./shortcutList.ts";

/** Lets the keys of the page's actions work, once the tool in the performer's hand has left them alone. */
export function initKeyboardShortcuts(): void {
  fillShortcutList();
  registerKeyContext({
    id: "page",
    priority: -1,
    isActive: () => true,
    handle: (event) => !(event.ctrlKey || event.metaKey || event.altKey) && runGlobalKey(event.key, event),
  });
}

/** Does what a key does, also for a pedal that has none. Answers whether the key has a use now. */
export function runGlobalKey(key: string, { shiftKey = false, repeat = false } = {}): boolean {
  const action = Object.values<Action>(ACTIONS).find((candidate) => candidate.key === key);
  if (!action || isOff(action)) return false;
  // A key that is held down would start and stop the room thirty times a second.
  if ((modes.transportControlsDisabled && action.locked === "rests") || (repeat && !action.repeats))
    return true;
  void perform(action, { shiftKey });
  console.log(`[shortcuts] ${key} → ${action.label}`);
  return true;
}
