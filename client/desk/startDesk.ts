/*
 * Starts the controls around the score by calling each part's own set-up in turn. The imports
 * without names work by being loaded, so they have run before `startDesk` is called.
 */
import { endRepeats } from "../engine/repeats.ts";
import { pressedKey } from "../ui/keyNames.ts";
import { wireActionButtons } from "./actions/actionButton.ts";
import "./apartNotice.ts";
import { TRANSPORT } from "./actions/transport.ts";
import { initDrawnNotes } from "./drawnNotes.ts";
import { initHeldNames } from "./heldNames.ts";
import { initKeyboardShortcuts } from "./keys/globalKeys.ts";
import { initScreenLock } from "./lock/lockButton.ts";
import "./inspector/saving/resumeEditing.ts";
import "./inspector/grouping/undoGroup.ts";
import { fillActionMenus } from "./mainMenu.ts";
import { initMidiInput } from "./midi/midiPopup.ts";
import { initNetworkSync } from "./networkSync.ts";
import { initScoreOverview } from "./overview/scoreOverview.ts";
import { nameWindow } from "./windowTitle.ts";

/** Brings to life what lies around a score; once, at the start of its page. */
export function startDesk(): void {
  // The calls run one after another, so one that throws keeps those below it from starting.
  nameWindow();
  initNetworkSync();
  initDrawnNotes();
  // The key comes from the action itself, so changing it there changes it here too.
  initScoreOverview(pressedKey(TRANSPORT.overview.key));
  document.getElementById("repeat-count-box")?.addEventListener("click", endRepeats);
  initScreenLock();
  wireActionButtons();
  fillActionMenus();
  initKeyboardShortcuts();
  initMidiInput();
  initHeldNames();
}
