import { isEditing, setEditMode } from "./editMode.ts";

/** Shows or hides all that performers have added to the score. What sounds of it sounds on. */
export function setAnnotationsEnabled(isOn: boolean): void {
  document.getElementById("scoreContainer")?.classList.toggle("hides-contributions", !isOn);
  if (!isOn && isEditing()) setEditMode(false);
}
