import { modes } from "../state/modes.ts";
import { pageView } from "../state/pageView.ts";
import type { PointerPlace } from "../ui/drag.ts";
import { type CreationTool, creationTool, isEditing } from "./editMode.ts";
import { areContributionsShown } from "./showContributions.ts";

/** What is there already has its own use for a double click. */
const TAKEN = ".vlm-anno-pin, .vlm-marker, [data-audio-object-id]";

type Create = (place: PointerPlace, target: Element) => void;

const creators = new Map<CreationTool, Create>();

/** Says what a double click on an empty place of the score creates while a tool is in the hand. */
export function registerCreator(tool: CreationTool, create: Create): void {
  creators.set(tool, create);
}

/** Whether a press there, in the edit mode, is on the score itself and not on what performers have added to it. */
export function isEmptyPlace(target: EventTarget | null): target is Element {
  if (!isEditing() || !areContributionsShown() || modes.drawModeActive) return false;
  if (pageView.pageState.mode !== "scroll") return false;
  return target instanceof Element && !target.closest(TAKEN);
}

export function initCreating(): void {
  document.getElementById("scoreContainer")?.addEventListener("dblclick", (event) => {
    if (isEmptyPlace(event.target)) creators.get(creationTool())?.(event, event.target);
  });
}

const HOW_TO: Readonly<Record<CreationTool, string>> = {
  annotation: "Click or tap twice for a new note.",
  audio: "Click or tap twice for a new sound.",
};

/** What a performer should know who has just begun to edit. */
export function howToCreate(): string {
  const isPage = pageView.pageState.mode === "page";
  return isPage ? "Notes and sounds go on the scrolling score, not on its pages." : HOW_TO[creationTool()];
}
