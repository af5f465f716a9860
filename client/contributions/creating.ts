import { modes } from "../state/modes.ts";
import { pageView } from "../state/pageView.ts";
import type { PointerPlace } from "../ui/drag.ts";
import { type CreationTool, creationTool, isEditing } from "./editMode.ts";

/** What is there already has its own use for a double click. */
const TAKEN = ".vlm-anno-pin, .vlm-marker, [data-audio-object-id]";

type Create = (place: PointerPlace, target: Element) => void;

const creators = new Map<CreationTool, Create>();

/** Says what a double click on an empty place of the score creates while a tool is in the hand. */
export function registerCreator(tool: CreationTool, create: Create): void {
  creators.set(tool, create);
}

export function initCreating(): void {
  document.getElementById("scoreContainer")?.addEventListener("dblclick", (event) => {
    const { target } = event;
    if (!isEditing() || modes.drawModeActive || pageView.pageState.mode !== "scroll") return;
    if (target instanceof Element && !target.closest(TAKEN)) creators.get(creationTool())?.(event, target);
  });
}
