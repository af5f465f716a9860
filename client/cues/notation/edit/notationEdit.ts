/*
 * Runs the mode in which notes are edited: a drag moves a notehead, and a tap opens its settings.
 * Each time the mode is switched on, `beginEditing` gets a new scope, on which the bar, the press
 * listeners and the open panel depend, so that they go when it ends. A changed setting is saved,
 * drawn and then shared with the room.
 */
import { publish } from "../../../core/pageGlobals.ts";
import type { Scope } from "../../../core/scope.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import { drawnNotations } from "../hosts.ts";
import { settleNotes } from "../playheadPass.ts";
import { editsOf, saveEdits } from "../savedEdits.ts";
import { isNotationEditModeOn, offerNotationMode } from "./editMode.ts";
import { type GrabbedNote, headOf, moveNotes } from "./moveNotes.ts";
import { showNotationBar } from "./notationBar.ts";
import { buildNotePanel, openBeside } from "./notePanel.ts";
import { settingsOf, withSettings } from "./noteSettings.ts";
import { shareEdits } from "./shareEdits.ts";

export const toggleNotationEditMode = offerNotationMode("edit", beginEditing);

function beginEditing(mode: Scope): void {
  const isAnyDrawn = drawnNotations().length > 0;
  const advice = isAnyDrawn
    ? "Tap a note to change it, or drag it to move it."
    : "This score has no notation to edit.";
  showNotationBar(mode, "Editing notes", advice);
  let selected: { readonly note: GrabbedNote; readonly panel: Scope } | undefined;
  registerEscapeLayer({
    id: "notation-note",
    tier: "selection",
    // The panel can also end through its close button, so its signal is asked, not whether
    // `selected` is set.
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
      // Ending the old panel first also takes the mark off its note. In the other order, a second
      // tap on the same note would lose the new mark.
      selected?.panel.dispose();
      selected = { note, panel: mode.child() };
      openPanel(note, selected.panel, mark);
      mark();
    },
  });
}

/** Shows a note's settings until the scope ends. */
function openPanel(note: GrabbedNote, scope: Scope, onDrawn: () => void): void {
  const { notation, stave, index } = note;
  const { uid } = notation;
  // A notation that is no system has no stave number, and its pitches are in the first list.
  const pitches = notation.pitches[stave ?? 0] ?? [];
  const about = { title: (pitches[index] ?? "").replace("~", ""), isLast: index === pitches.length - 1 };
  const panel = buildNotePanel(about, settingsOf(editsOf(uid), note), {
    onChange(settings) {
      // The edits are read afresh at each change, so whatever was saved since the panel opened is
      // kept.
      saveEdits(uid, withSettings(editsOf(uid), note, settings));
      settleNotes(notation.render());
      onDrawn();
      shareEdits();
    },
    onClose: scope.dispose,
  });
  openBeside(panel, headOf(note));
  scope.add(() => {
    panel.remove();
    headOf(note)?.classList.remove("notation-note-selected");
  });
}

publish({ toggleNotationEditMode, isNotationEditModeOn });
