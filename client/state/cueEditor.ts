import { publishFields } from "../core/pageGlobals.ts";

export interface CueEditorState {
  /** Presses on the score choose elements for an author, and play nothing. */
  dslInspectorActive: boolean;
  /** What they are chosen for: to edit their cues, or to group them. */
  tool: "cues" | "group" | null;
}

export const cueEditor: CueEditorState = { dslInspectorActive: false, tool: null };

publishFields(cueEditor, "dslInspectorActive");
