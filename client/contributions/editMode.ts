import { makeListeners } from "../core/listeners.ts";
import { announce } from "../core/windowEvents.ts";
import { modes } from "../state/modes.ts";
import { hideControls, showTopBarOnly } from "../transport/bars/transportUI.ts";
import { stopScoreMomentum } from "../transport/gestures/glide.ts";
import { registerEscapeLayer } from "../ui/escape.ts";
import { tellSwitched } from "../ui/switches.ts";
import { inkTool, takeInkTool } from "./ink/tools.ts";
import { scoreLayer } from "./scoreLayer.ts";

/**
 * One mode in which a press on the score belongs to what performers have added: notes, markers, ink and sounds can all be
 * changed in it. The tool says only what a double click on an empty place creates.
 */
export type CreationTool = "annotation" | "audio";

const switches = makeListeners<[isOn: boolean]>("[annotations] A tool did not follow the mode:");

let tool: CreationTool = "audio";

export const isEditing = (): boolean => modes.annotationEditMode;
export const creationTool = (): CreationTool => tool;

/** What its button and its entry in the menu show: with ink in the hand, a double click creates nothing. */
export const isCreating = (what: CreationTool): boolean => isEditing() && !inkTool() && tool === what;

/** The button, the key or the entry of one tool, pressed while another is in the hand, changes the tool. */
export function toggleCreating(what: CreationTool): void {
  const isOn = !isCreating(what);
  takeInkTool(null);
  setEditMode(isOn, what);
}

/** Called each time the mode is set, also to what it was. */
export const onEditMode = switches.add;

/** Without a tool, the last one stays. */
export function setEditMode(isOn: boolean, next: CreationTool = tool): void {
  if (isOn) tool = next;
  modes.annotationEditMode = isOn;
  modes.audioObjectEditMode = isOn;
  if (isOn) {
    stopScoreMomentum();
    showTopBarOnly();
  } else {
    hideControls();
  }
  tellSwitched();
  scoreLayer.classList.toggle("is-editing", isOn);
  announce("velmora:annotation-mode", { active: isOn });
  switches.tell(isOn);
}

export function initEditMode(): void {
  registerEscapeLayer({
    id: "annotation-mode",
    tier: "mode",
    isActive: isEditing,
    dismiss: () => setEditMode(false),
  });
}
