import { publishFields } from "../core/pageGlobals.ts";

export interface CueEditorState {
  /** Presses on the score choose elements for an author, and play nothing. */
  dslInspectorActive: boolean;
  /** What the elements are chosen for: to edit their cues, or to group them. */
  tool: "cues" | "group" | null;
}

export const cueEditor: CueEditorState = { dslInspectorActive: false, tool: null };

const tried = new WeakSet<Element>();

/** From now on, the cues of this element run on their author's screen alone. */
export function beginTrial(element: Element): void {
  tried.add(element);
}

/** From now on, the element's cues are those of the drawing again, and go by the playhead as on all other screens. */
export function endTrial(element: Element): void {
  tried.delete(element);
}

export const isTried = (element: Element) => tried.has(element);

/** Whether an author tries the element's cues, or those of a group around it. */
export function isOnTrial(element: Element): boolean {
  for (let at: Element | null = element; at; at = at.parentElement) if (isTried(at)) return true;
  return false;
}

publishFields(cueEditor, "dslInspectorActive");
