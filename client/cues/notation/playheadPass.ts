import { worldAxisOf } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { isNotationEditModeOn } from "./edit/editMode.ts";
import { type DrawnNotation, drawnNotations } from "./hosts.ts";
import { type ArmedNote, playNote } from "./notes.ts";

/**
 * Plays each note that the playhead has passed since the last look. Going back over a note arms it again.
 */
export function checkNotationNoteTriggers(): void {
  for (const notation of drawnNotations()) {
    for (const note of notesNewlyPassed(notation)) if (!isNotationEditModeOn()) playNote(note, "playhead");
  }
}

/** Takes the notes as they stand, so that a notation drawn afresh does not play what the playhead had passed. */
export function settleNotes(notation: DrawnNotation): void {
  notesNewlyPassed(notation);
}

function notesNewlyPassed({ group, notes }: DrawnNotation): ArmedNote[] {
  const toWorld = worldAxisOf(group);
  // A page lies over the score and does not scroll, so the playhead passes nothing on it.
  if (!toWorld || !group.closest("#scrollStage")) return [];
  const { playheadX } = transport;
  return notes.filter((note) => {
    const wasPassed = note.passed;
    const place = toWorld(note.x, note.y);
    note.passed = geometry.scrollReversed ? playheadX <= place : playheadX >= place;
    return note.passed && !wasPassed;
  });
}
