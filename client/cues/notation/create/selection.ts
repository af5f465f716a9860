/*
 * Holds what is selected on the written staves and the settings panel that belongs to it. With a
 * staff or note selected, the panel, the keys and Escape act on that; without one, the panel
 * describes the staff that the next tap will write. Panel and key changes to what is written go
 * through change, which compares the note with the one remembered at selection, and then through
 * changeWritten, which saves, draws and shares. Notes are known by index, so whatever renumbers
 * them has to end or renew the selection.
 */
import { formatPitchName, parsePitch } from "../../../parser/pitch.ts";
import { drawingOf } from "../../../score/worldCoords.ts";
import { askFirst } from "../../../ui/askFirst.ts";
import { registerEscapeLayer } from "../../../ui/escape.ts";
import { answerKey, keyTable, type ToolKey } from "../../../ui/keyTable.ts";
import { registerKeyContext } from "../../../ui/pageKeys.ts";
import { headOf } from "../edit/moveNotes.ts";
import { openBeside } from "../edit/notePanel.ts";
import { settingsOf, withSettings } from "../edit/noteSettings.ts";
import { shareEdits } from "../edit/shareEdits.ts";
import { type DrawnNotation, drawnNotations } from "../hosts.ts";
import {
  dropEdits,
  editsOf,
  type NotationSavedEntry,
  saveEdits,
  type WrittenNotation,
} from "../savedEdits.ts";
import { showWritten } from "./showWritten.ts";
import {
  buildStaffPanel,
  NEW_STAFF,
  settingsOfStaff,
  usualStaffHeight,
  withStaffSettings,
} from "./staffPanel.ts";
import {
  type NotePlace,
  notesOf,
  type WrittenNote,
  withAlter,
  withoutNote,
  withSteps,
} from "./writeNotes.ts";
import { buildWrittenNotePanel } from "./writtenNotePanel.ts";

/** The staff or the note whose settings are open. Without any, those of the next staff are. */
export interface Selection {
  readonly uid: string;
  /**
   * Left out when the staff as a whole is selected.
   */
  readonly note?: NotePlace;
}

const STAFF_MARK = "notation-staff-selected";
const NOTE_MARK = "notation-note-selected";

let selected: Selection | null = null;
/** The note as it was when it was selected. */
let known: WrittenNote | null = null;
let panel: HTMLElement | null = null;
/**
 * Outlives the panel, so the choices made for one new staff hold for those after it.
 */
let next = NEW_STAFF;

export const newStaff = () => next;

export function select(selection: Selection | null): void {
  closeSelection();
  selected = selection;
  // Remembered so that change can tell whether the index still leads to the same note.
  known = selection && noteAt(selection);
  panel = selection ? panelOf(selection) : panelOfNext();
  if (panel) openBeside(panel, markSelected());
}

/** Moves the settings beside a new staff, so that it is seen. */
export function standAside(uid: string): void {
  if (panel) openBeside(panel, notationNamed(uid)?.group);
}

/** Ends the selection for tools that change the notes: their numbers change as well. */
export function deselect(): void {
  // With nothing selected, the open panel is left as it is and not built anew.
  if (selected) select(null);
}

export function closeSelection(): void {
  // Cleared before markSelected runs, which then just takes the old marks away.
  selected = null;
  panel?.remove();
  panel = null;
  markSelected();
}

/** Keeps a change for the whole room; null deletes the notation. */
export function changeWritten(uid: string, edits: NotationSavedEntry | null): void {
  // The order matters: showWritten draws from the saved entry, and the marks are set after it
  // because the drawing may have been made anew.
  if (edits) saveEdits(uid, edits);
  else dropEdits(uid);
  showWritten(uid);
  markSelected();
  shareEdits();
}

/** Marks what is selected, which anybody may have drawn anew. Answers it; null if it is gone. */
function markSelected(): Element | null {
  for (const element of document.querySelectorAll(`.${STAFF_MARK}, .${NOTE_MARK}`))
    element.classList.remove(STAFF_MARK, NOTE_MARK);
  const notation = selected && notationNamed(selected.uid);
  if (!notation) return null;
  // If the head cannot be found, the staff is marked in its place.
  const head = selected?.note && headOf({ notation, ...selected.note });
  if (head) head.classList.add(NOTE_MARK);
  else notation.group.classList.add(STAFF_MARK);
  return head ?? notation.group;
}

function notationNamed(uid: string): DrawnNotation | undefined {
  return drawnNotations().find((notation) => notation.uid === uid);
}

function panelOfNext(): HTMLElement {
  return buildStaffPanel(next, {
    onChange(settings) {
      next = settings;
    },
    onClose: closeSelection,
  });
}

function panelOf({ uid, note }: Selection): HTMLElement | null {
  const { written } = editsOf(uid);
  if (!written) return null;
  if (note) return panelOfNote(uid, note);
  // Sizes are multiples of the usual height in the drawing that holds this staff, so reading and
  // changing them must use the same one.
  const usual = usualStaffHeight(drawingOf(notationNamed(uid)?.host ?? document.body));
  return buildStaffPanel(settingsOfStaff(written, usual), {
    onChange: (settings) =>
      change((now, written) => ({ ...now, written: withStaffSettings(written, settings, usual) })),
    onClose: () => select(null),
    onDelete: deleteSelected,
  });
}

function panelOfNote(uid: string, place: NotePlace): HTMLElement | null {
  const edits = editsOf(uid);
  const notes = notesOf(edits, place.stave);
  const { pitch: text = "" } = notes[place.index] ?? {};
  const pitch = parsePitch(text);
  if (!pitch) return null;
  // A quarter-tone is half a semitone: an alter of 0 with -50 cents gives -0.5.
  const about = {
    title: formatPitchName(pitch),
    isLast: place.index === notes.length - 1,
    semitones: pitch.alter + pitch.cents / 100,
  };
  return buildWrittenNotePanel(about, settingsOf(edits, place), {
    onChange: (settings) => change((now) => withSettings(now, place, settings)),
    // An accidental changes the pitch, so the note is selected again. Otherwise known would hold
    // the old pitch, the next change would take the note for a stranger, and the title would be
    // out of date.
    onAlter(semitones) {
      change((now) => withAlter(now, place, semitones));
      select({ uid, note: place });
    },
    onDelete: deleteSelected,
    onClose: () => select(null),
  });
}

/** Changes what is selected, unless somebody else has deleted or moved it meanwhile. */
function change(make: (now: NotationSavedEntry, written: WrittenNotation) => NotationSavedEntry): void {
  if (!selected) return;
  const now = editsOf(selected.uid);
  const note = noteAt(selected);
  // Say ~C5 at 100 is selected with index 1 and somebody writes ~D5 at 60. Index 1 is now the D5,
  // so the change is dropped and the selection ends. For a whole staff both sides are empty and
  // agree.
  if (now.written && note?.pitch === known?.pitch && note?.at === known?.at) {
    changeWritten(selected.uid, make(now, now.written));
  } else select(null);
}

function noteAt({ uid, note }: Selection): WrittenNote | null {
  return (note && notesOf(editsOf(uid), note.stave)[note.index]) ?? null;
}

function deleteSelected(): void {
  if (!selected) return;
  // Taken out now, because the selection may be another one by the time the question is answered.
  const { uid, note } = selected;
  const deleteStaff = () => {
    changeWritten(uid, null);
    select(null);
  };
  if (note) {
    // The selection ends here since the index would now lead to the following note.
    change((now) => withoutNote(now, note));
    select(null);
  } else if (editsOf(uid).written?.staves.some(({ pitches }) => pitches.length > 0)) {
    askFirst("Delete this staff and its notes, on all screens?", { Cancel() {}, Delete: deleteStaff });
  } else deleteStaff();
}

registerEscapeLayer({
  id: "written-notation",
  tier: "selection",
  // The settings of the next staff alone do not count, so Escape is then left to other layers.
  isActive: () => selected !== null,
  dismiss: () => select(null),
});

function changeStep(steps: 1 | -1): void {
  const note = selected?.note;
  if (!note) return;
  change((now) => withSteps(now, note, steps));
  // Renews known and the panel's title after the step. If change has found the note gone, selected
  // is null by now and stays so.
  select(selected);
}

const isNoteSelected = () => selected?.note !== undefined;
const keys = keyTable<ToolKey>([
  { key: ["Delete", "Backspace"], run: deleteSelected },
  { key: "ArrowUp", hasUse: isNoteSelected, run: () => changeStep(1) },
  { key: "ArrowDown", hasUse: isNoteSelected, run: () => changeStep(-1) },
]);
registerKeyContext({
  id: "written-notation",
  isActive: () => selected !== null,
  handle: (event) => answerKey(keys, event),
});
