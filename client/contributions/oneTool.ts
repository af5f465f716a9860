import { onNotationMode, setNotationMode } from "../cues/notation/edit/editMode.ts";
import { isEditing, onEditMode, setEditMode } from "./editMode.ts";
import { onInkTool, takeInkTool } from "./ink/tools.ts";

/** Staves, pins and ink are written by one tool at a time: a press on the score has one meaning. */
export function holdOneTool(): void {
  onNotationMode((mode) => {
    if (!mode) return;
    takeInkTool(null);
    if (isEditing()) setEditMode(false);
  });
  onEditMode((isOn) => isOn && setNotationMode(null));
  onInkTool((tool) => tool && setNotationMode(null));
}
