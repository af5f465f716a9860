import { publishFields } from "../core/pageGlobals.ts";

export interface CueEditorState {
  /** Presses on the score choose elements for an author, and play nothing. */
  dslInspectorActive: boolean;
  /** What they are chosen for: to edit their cues, or to group them. */
  tool: "cues" | "group" | null;
}

export const cueEditor: CueEditorState = { dslInspectorActive: false, tool: null };

const tried = new WeakSet<Element>();

/** From now on, the cues of this element run on their author's screen alone. */
export function beginTrial(element: Element): void {
  tried.add(element);
}

/** They are those of the drawing again, and go by the playhead as on all other screens. */
export function endTrial(element: Element): void {
  tried.delete(element);
}

export const isTried = (element: Element) => tried.has(element);

/** Also true for what stands in a group whose cues are tried. */
export function isOnTrial(element: Element): boolean {
  for (let at: Element | null = element; at; at = at.parentElement) if (isTried(at)) return true;
  return false;
}

publishFields(cueEditor, "dslInspectorActive");
