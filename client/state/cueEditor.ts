import { publishFields } from "../core/pageGlobals.ts";

export interface CueEditorState {
  /** The editor of cue text is on: presses on the score choose elements, and play nothing. */
  dslInspectorActive: boolean;
}

export const cueEditor: CueEditorState = { dslInspectorActive: false };

publishFields(cueEditor, "dslInspectorActive");
