import { makeListeners } from "../core/listeners.ts";
import { publish, publishFields, publishState } from "../core/pageGlobals.ts";

/** What takes the performer's hand for something other than moving through the score. */
export interface Modes {
  /** A press on the score places or chooses annotations. */
  annotationEditMode: boolean;
  audioObjectEditMode: boolean;
  /** A press on the score draws. */
  drawModeActive: boolean;
  /** This device may not move the room's transport. */
  transportControlsDisabled: boolean;
}

export const modes: Modes = {
  annotationEditMode: false,
  audioObjectEditMode: false,
  drawModeActive: false,
  transportControlsDisabled: false,
};

/** Presses on the score belong to an editing tool. */
export function isEditingScore(): boolean {
  return modes.annotationEditMode || modes.audioObjectEditMode || modes.drawModeActive;
}

/** Editors that are open, each of which has taken the keys. */
const editors = new Set<() => void>();
const openings = makeListeners("[editors] Something did not make way:");

/** Called as an editor opens or closes. */
export const onEditor = openings.add;

/** Leaves the keys to an editor that is more than an input field, until the answer is called. */
export function takeKeys(): () => void {
  const giveBack = () => {
    if (editors.delete(giveBack)) openings.tell();
  };
  editors.add(giveBack);
  openings.tell();
  return giveBack;
}

export const isEditorOpen = (): boolean => editors.size > 0;

/** Whether keys belong to what the performer is writing. */
export function isTypingInInput(): boolean {
  if (isEditorOpen()) return true;
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement)) return false;
  return focused.isContentEditable || ["INPUT", "TEXTAREA", "SELECT"].includes(focused.tagName);
}

publishFields(modes, ...(Object.keys(modes) as (keyof Modes)[]));
publish({ isTypingInInput });

let giveBackOfScript = () => {};

publishState<{ velmoraTextInputActive: boolean }>({
  velmoraTextInputActive: {
    get: isEditorOpen,
    set(isOpen) {
      giveBackOfScript();
      if (isOpen) giveBackOfScript = takeKeys();
    },
  },
});
