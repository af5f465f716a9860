import { publish, publishFields } from "../core/pageGlobals.ts";

/** What takes the performer's hand for something other than moving through the score. */
export interface Modes {
  /** A press on the score places or chooses annotations. */
  annotationEditMode: boolean;
  audioObjectEditMode: boolean;
  /** A press on the score draws. */
  drawModeActive: boolean;
  /** A text editor is open that is no plain input field. */
  velmoraTextInputActive: boolean;
  /** This device may not move the room's transport. */
  transportControlsDisabled: boolean;
}

export const modes: Modes = {
  annotationEditMode: false,
  audioObjectEditMode: false,
  drawModeActive: false,
  velmoraTextInputActive: false,
  transportControlsDisabled: false,
};

/** Presses on the score belong to an editing tool. */
export function isEditingScore(): boolean {
  return modes.annotationEditMode || modes.audioObjectEditMode || modes.drawModeActive;
}

/** Keys belong to what the performer is writing. */
export function isTypingInInput(): boolean {
  if (modes.velmoraTextInputActive) return true;
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement)) return false;
  return focused.isContentEditable || ["INPUT", "TEXTAREA", "SELECT"].includes(focused.tagName);
}

publishFields(modes, ...(Object.keys(modes) as (keyof Modes)[]));
publish({ isTypingInInput });
