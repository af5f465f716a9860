import { publish } from "../../../core/pageGlobals.ts";
import { showPagePart } from "../../../core/pageParts.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import { isNotationEditModeOn, setNotationEditMode } from "./editMode.ts";
import { moveNotes } from "./moveNotes.ts";
import { shareEdits } from "./shareEdits.ts";

const button = document.getElementById("notation-edit-toggle");
let editing: Scope | undefined;

export function toggleNotationEditMode(): void {
  setNotationEditMode(!isNotationEditModeOn());
  document.body.classList.toggle("notation-editing", isNotationEditModeOn());
  button?.classList.toggle("active", isNotationEditModeOn());
  editing?.dispose();
  editing = undefined;
  if (!isNotationEditModeOn()) return;
  editing = makeScope();
  moveNotes(editing, { onMoved: shareEdits, onTap: () => {} });
}

button?.addEventListener("click", toggleNotationEditMode);
showPagePart("notation-edit");
publish({ toggleNotationEditMode, isNotationEditModeOn });
