/*
 * Turns presses on the open score into written staves and notes. While the mode is on, a primary
 * press on the music is sorted by what lies under it: a tap beside the staves writes a new one, a
 * press on the clef moves its staff, and a press on the lines writes a note or takes up the one
 * that is there. A drag works from the entry as it was at the press and just redraws; on release
 * the result is merged with what has been saved meanwhile and goes through changeWritten.
 */
import { randomSuffix } from "../../../../common/randomSuffix.ts";
import { publish } from "../../../core/pageGlobals.ts";
import type { Scope } from "../../../core/scope.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { screenMatrix } from "../../../score/svgCoords.ts";
import { drawingOf } from "../../../score/worldCoords.ts";
import { isMusic, isTaken } from "../../../transport/gestures/takenTargets.ts";
import { followPointer, hasTravelled, type PointerPlace } from "../../../ui/drag.ts";
import { isNotationCreateModeOn, offerNotationMode } from "../edit/editMode.ts";
import { mergeEdits } from "../edit/mergeEdits.ts";
import { keepForUs, noteUnder } from "../edit/moveNotes.ts";
import { showNotationBar } from "../edit/notationBar.ts";
import { editsOf, type NotationSavedEntry } from "../savedEdits.ts";
import { changeWritten, closeSelection, deselect, newStaff, select, standAside } from "./selection.ts";
import { showWritten } from "./showWritten.ts";
import { usualStaffHeight } from "./staffPanel.ts";
import { placeOn, type StaffPlace, staffUnder } from "./staffUnder.ts";
import { notesOf, pitchAt, toColumn, withNote } from "./writeNotes.ts";

/**
 * Performers write notes into the open drawing while everybody looks on. A tap on the score puts a staff there, a
 * press on a staff a note. Notes and staves follow the hand.
 */
export const toggleNotationCreateMode = offerNotationMode("create", (mode) => {
  const { signal } = mode;
  document.addEventListener("pointerdown", (event) => press(event, mode), { capture: true, signal });
  // The score would otherwise begin to scroll under the finger.
  document.addEventListener(
    "touchstart",
    (event) => {
      // Touches beside a staff are left alone, so the score can still be scrolled there. The
      // listener is not passive because a passive one cannot hold back scrolling.
      const [finger] = event.changedTouches;
      if (finger && isMusic(event.target) && staffUnder(finger)) keepForUs(event);
    },
    { capture: true, passive: false, signal },
  );
  showNotationBar(mode, "Writing notes", "Tap the score for a staff, and the staff for notes.");
  select(null);
  mode.add(closeSelection);
});

function press(event: PointerEvent, mode: Scope): void {
  if (event.button > 0 || !isMusic(event.target)) return;
  const place = staffUnder(event);
  const note = noteUnder(event.target);
  if (!place) {
    // Notes of the score's own are not written here.
    if (note) keepForUs(event);
    else if (!isTaken(event.target)) awaitTap(event, mode);
    return;
  }
  keepForUs(event);
  // A head that was hit wins over the nearest stave, so a note on ledger lines between two staves
  // stays with its own. Otherwise the distance from the first note's place decides: with a space
  // of 10, a press at -30 moves the staff and one at -8 still writes a note.
  if (note?.stave !== undefined && editsOf(note.notation.uid).written) {
    followNote(event, mode, { notation: note.notation, stave: note.stave }, note.index);
  } else if (place.at < -place.space) followStaff(event, mode, place);
  else followNote(event, mode, place);
}

/** Writes a staff if the press turns out to be a tap. What moves the score on writes nothing, nor do two fingers. */
function awaitTap(start: PointerEvent, mode: Scope): void {
  const press = mode.child();
  followHand(start, press, { move() {}, drop() {}, tap: () => writeStaff(start) });
  // Added while the first pointerdown is still being dispatched on the document, this listener
  // misses that one and hears the next: a second finger ends the wait.
  document.addEventListener("pointerdown", press.dispose, { capture: true, signal: press.signal });
}

function writeStaff({ clientX, clientY }: PointerPlace): void {
  // The topmost element may belong to a drawing without a source, so the search goes down to the
  // first one that has a file to write the staff on.
  const drawing = document
    .elementsFromPoint(clientX, clientY)
    .map(drawingOf)
    .find((found) => sourceOf(found));
  const source = sourceOf(drawing ?? null);
  const matrix = screenMatrix(drawing);
  if (!drawing || !source || !matrix) return;
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
  deselect();
  const { clefs, keysig, size } = newStaff();
  const staffHeight = usualStaffHeight(drawing) * Number(size);
  const staves = clefs.split(" ").map((clef) => ({ clef, pitches: [] }));
  // Half the height is taken off so that the middle line of the first stave lies under the finger.
  const written = { drawing: source.file, x, y: y - staffHeight / 2, staffHeight, keysig, staves };
  const uid = `written_${randomSuffix()}${randomSuffix()}`;
  // Saving also draws the staff, which has to stand before the settings can be put beside it.
  changeWritten(uid, { written });
  standAside(uid);
}

/** Writes a note, or moves the one of this index: across the lines it gets another pitch. */
function followNote(
  start: PointerEvent,
  mode: Scope,
  { notation, stave }: Pick<StaffPlace, "notation" | "stave">,
  index?: number,
): void {
  const { uid } = notation;
  // Each move starts again from this entry and not from the last move's result, so a long drag
  // leaves one note behind and not a trail of them.
  const before = editsOf(uid);
  const { written } = before;
  const from = placeOn(notation, stave, start);
  if (!written || !from) return;
  const known = index === undefined ? undefined : notesOf(before, stave)[index];
  let edits: NotationSavedEntry | undefined;
  const move = (pointer: PointerPlace) => {
    const place = placeOn(notation, stave, pointer);
    if (!place) return;
    // Moved sideways, a note keeps its own accidental; on another line or space it takes the pitch
    // that clef and key give there.
    const pitch =
      known && place.position === from.position ? known.pitch : pitchAt(place.position, written, stave);
    // Keeps the distance between hand and note: one at 100 that was taken up at 103 goes to 117
    // when the hand is at 120, before toColumn has its say.
    const at = place.at + (known ? known.at - from.at : 0);
    edits = withNote(before, { stave, index }, { pitch, at: toColumn(before, at, { stave, index }) });
    notation.render(edits);
  };
  const drop = () => {
    deselect();
    if (edits) keep(uid, before, edits);
  };
  // A new note shows under the finger at once. This also fills edits, so that a mere tap has
  // something to keep.
  if (!known) move(start);
  followHand(start, mode.child(), {
    move,
    drop,
    tap: () => (index === undefined ? drop() : select({ uid, note: { stave, index } })),
    cancel: () => showWritten(uid),
  });
}

function followStaff(start: PointerEvent, mode: Scope, { notation: { uid, group } }: StaffPlace): void {
  const before = editsOf(uid);
  const toDrawing = screenMatrix(drawingOf(group))?.inverse();
  if (!before.written || !toDrawing) return;
  let written = before.written;
  followHand(start, mode.child(), {
    move({ clientX, clientY }) {
      // The distance is counted from the press, so it is added to the first place. The matrix's e
      // and f are left out because a difference has no origin: at half size, 30 px are 60 units.
      const { x, y } = before.written!;
      const [dx, dy] = [clientX - start.clientX, clientY - start.clientY];
      written = {
        ...written,
        x: x + toDrawing.a * dx + toDrawing.c * dy,
        y: y + toDrawing.b * dx + toDrawing.d * dy,
      };
      group.setAttribute("transform", `translate(${written.x}, ${written.y})`);
    },
    drop: () => keep(uid, before, { ...before, written }),
    tap: () => select({ uid }),
    cancel: () => showWritten(uid),
  });
}

/** Keeps what was written here beside what others have written on the same staff meanwhile; they may have deleted it. */
function keep(uid: string, before: NotationSavedEntry, edits: NotationSavedEntry): void {
  changeWritten(uid, mergeEdits(before, edits, editsOf(uid)) ?? null);
}

interface HandAnswers {
  move(pointer: PointerPlace): void;
  /** Let go after it has travelled. */
  drop(): void;
  /** Let go where it began. */
  tap(): void;
  cancel?(): void;
}

function followHand(start: PointerEvent, press: Scope, { move, drop, tap, cancel }: HandAnswers): void {
  let isMoving = false;
  followPointer(start, press, {
    move(pointer) {
      // Once it has travelled, a press stays a drag, even when it ends where it began.
      isMoving ||= hasTravelled(start, pointer);
      if (isMoving) move(pointer);
    },
    end(isCancelled) {
      if (isCancelled) cancel?.();
      else if (isMoving) drop();
      else tap();
    },
  });
}

publish({ toggleNotationCreateMode, isNotationCreateModeOn });
