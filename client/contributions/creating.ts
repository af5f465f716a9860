import { modes } from "../state/modes.ts";
import { pageView } from "../state/pageView.ts";
import type { PointerPlace } from "../ui/drag.ts";
import { endNotice, showNotice } from "../ui/noticeBar.ts";
import { type CreationTool, creationTool, isEditing, onEditMode } from "./editMode.ts";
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
  const score = document.getElementById("scoreContainer");
  score?.addEventListener("dblclick", (event) => {
    if (!isEmptyPlace(event.target)) return;
    mastered.add(creationTool());
    // It would lie over the editor.
    endNotice(HOW_TO[creationTool()]);
    creators.get(creationTool())?.(event, event.target);
  });
  score?.addEventListener("click", ({ target }) => isEmptyPlace(target) && explainSoon());
  onEditMode((isOn) => {
    // A tool that is put away takes its advice along.
    for (const advice of Object.values(HOW_TO)) endNotice(advice);
    if (isOn) explainSoon();
  });
}

/** Tools with which this performer has created something. */
const mastered = new Set<CreationTool>();

const HOW_TO: Readonly<Record<CreationTool, string>> = {
  annotation: "Click or tap twice on the score where your note should stand.",
  audio: "Click or tap twice on the score where your sound should lie.",
};

/** Ms in which a second click shows that nobody has to be told, or the pen is taken up. */
const DOUBLE_CLICK_MS = 400;

function explainSoon(): void {
  setTimeout(() => {
    if (!isEditing() || modes.drawModeActive || mastered.has(creationTool())) return;
    const isPage = pageView.pageState.mode === "page";
    showNotice(
      isPage ? "Notes and sounds go on the scrolling score, not on its pages." : HOW_TO[creationTool()],
    );
  }, DOUBLE_CLICK_MS);
}
