import { publish } from "../../../core/pageGlobals.ts";
import { makeScope, type Scope } from "../../../core/scope.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import { showPagePart } from "../../../ui/pageParts.ts";
import { settleNotes } from "../playheadPass.ts";
import { editsOf, saveEdits } from "../savedEdits.ts";
import { isNotationEditModeOn, setNotationEditMode } from "./editMode.ts";
import { type GrabbedNote, headOf, moveNotes } from "./moveNotes.ts";
import { buildNotePanel } from "./notePanel.ts";
import { settingsOf, withSettings } from "./noteSettings.ts";
import { shareEdits } from "./shareEdits.ts";

const button = document.getElementById("notation-edit-toggle");
let editing: Scope | undefined;

export function toggleNotationEditMode(): void {
  const on = !isNotationEditModeOn();
  setNotationEditMode(on);
  document.body.classList.toggle("notation-editing", on);
  button?.classList.toggle("active", on);
  editing?.dispose();
  editing = on ? beginEditing() : undefined;
}

function beginEditing(): Scope {
  const mode = makeScope();
  let selected: { readonly note: GrabbedNote; readonly panel: Scope } | undefined;
  registerEscapeLayer({
    ...{ id: "notation-note", tier: "selection" },
    isActive: () => selected?.panel.signal.aborted === false,
    dismiss: () => selected?.panel.dispose(),
  });
  const mark = () => selected && headOf(selected.note)?.classList.add("notation-note-selected");
  moveNotes(mode, {
    onMoved() {
      shareEdits();
      mark();
    },
    onTap(note) {
      selected?.panel.dispose();
      selected = { note, panel: mode.child() };
      openPanel(note, selected.panel, mark);
      mark();
    },
  });
  return mode;
}

/** Shows a note's settings until the scope ends. */
function openPanel(note: GrabbedNote, scope: Scope, onDrawn: () => void): void {
  const { notation, stave, index } = note;
  const { uid } = notation;
  const pitches = notation.pitches[stave ?? 0] ?? [];
  const about = { title: (pitches[index] ?? "").replace("~", ""), isLast: index === pitches.length - 1 };
  const panel = buildNotePanel(about, settingsOf(editsOf(uid), note), {
    onChange(settings) {
      saveEdits(uid, withSettings(editsOf(uid), note, settings));
      settleNotes(notation.render());
      onDrawn();
      shareEdits();
    },
    onClose: scope.dispose,
  });
  document.body.append(panel);
  scope.add(() => {
    panel.remove();
    headOf(note)?.classList.remove("notation-note-selected");
  });
}

button?.addEventListener("click", toggleNotationEditMode);
registerEscapeLayer({
  ...{ id: "notation-edit-mode", tier: "mode" },
  isActive: isNotationEditModeOn,
  dismiss: toggleNotationEditMode,
});
showPagePart("notation-edit");
publish({ toggleNotationEditMode, isNotationEditModeOn });
