import { boxOf } from "../../score/boxes/boxOf.ts";
import { isRendered } from "../../score/isRendered.ts";
import { onMoved } from "../../score/movedElements.ts";
import { isOnScore, playheadIsPast, worldAxisOf } from "../../score/worldCoords.ts";
import { geometry, onRescaled } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { onRelocate } from "../../transport/jumps/relocate.ts";
import { beginBefore } from "../../transport/jumps/scoreStart.ts";
import { isPinnedAway } from "../../transport/pins/pinWrapper.ts";
import { areNotesInHand } from "./edit/editMode.ts";
import { type DrawnNotation, drawnNotations } from "./hosts.ts";
import { type ArmedNote, playNote } from "./notes.ts";

/** Notations measured again in one frame: one that a script has moved is found at its new place soon after. */
const MEASURED_PER_FRAME = 8;

/** Where the notes of a notation lie along the scroll axis, in world units; null where the playhead never comes. */
let places = new WeakMap<DrawnNotation, readonly number[] | null>();
let nextToMeasure = 0;

/** Plays each note that the playhead has passed since the last look. Going back over a note arms it again. */
export function checkNotationNoteTriggers(): void {
  const notations = drawnNotations();
  for (let step = 0; step < Math.min(MEASURED_PER_FRAME, notations.length); step++) {
    nextToMeasure = (nextToMeasure + 1) % notations.length;
    const notation = notations[nextToMeasure]!;
    if (!isPinnedAway(notation.group)) places.delete(notation);
  }
  const passed = notations.flatMap((notation) => {
    const notes = notesNewlyPassed(notation);
    return notes.length > 0 && isRendered(notation.group) ? notes : [];
  });
  if (!areNotesInHand()) for (const note of passed) playNote(note, "playhead");
}

/** Null where the playhead never comes. */
function placesOf(notation: DrawnNotation): readonly number[] | null {
  if (!places.has(notation)) places.set(notation, measureNotes(notation));
  return places.get(notation) ?? null;
}

/** Takes the notes as they stand, so that a notation drawn afresh does not play what the playhead had passed. */
export function settleNotes(notation: DrawnNotation): void {
  notesNewlyPassed(notation);
}

beginBefore(() =>
  drawnNotations().flatMap((notation) => (isRendered(notation.group) ? (placesOf(notation) ?? []) : [])),
);
// Seen from the place of landing: by the next frame the playhead may have met a note right behind it.
onRelocate(({ x: playheadX }) => {
  for (const notation of drawnNotations()) {
    const along = placesOf(notation);
    for (const [i, note] of notation.notes.entries())
      note.passed = along ? playheadIsPast(along[i]!, playheadX, geometry.scrollReversed) : undefined;
  }
});
onMoved(({ element, isRestored }) => {
  for (const notation of drawnNotations()) {
    if (!element.contains(notation.group) || isPinnedAway(notation.group)) continue;
    places.delete(notation);
    if (isRestored) for (const note of notation.notes) note.passed = undefined;
  }
});
onRescaled(() => {
  places = new WeakMap();
});

function notesNewlyPassed(notation: DrawnNotation): ArmedNote[] {
  const along = placesOf(notation);
  if (!along) return [];
  const { playheadX } = transport;
  return notation.notes.filter((note, i) => {
    // What a jump skips stays silent, and so does what was behind the playhead when the score opened.
    const wasPassed = note.passed ?? true;
    note.passed = geometry.scrollReversed ? playheadX <= along[i]! : playheadX >= along[i]!;
    return note.passed && !wasPassed;
  });
}

function measureNotes({ group, notes }: DrawnNotation): number[] | null {
  const toWorld = isOnScore(group) ? worldAxisOf(group) : null;
  if (!toWorld) return null;
  const reach = (x: number, y: number) => Math.abs(toWorld(x, y) - toWorld(0, 0));
  if (reach(1, 0) >= reach(0, 1)) return notes.map(({ x, y }) => toWorld(x, y));
  // The playhead comes to all of them at once, as on a score that scrolls upwards: they play in the order of reading.
  const { x: left, y: top, width, height } = boxOf(group);
  const ends = [toWorld(left, top), toWorld(left, top + height)].sort((a, b) => a - b);
  const [first, last] = geometry.scrollReversed ? ends.reverse() : ends;
  return notes.map(({ x }) => first! + ((x - left) / (width || 1)) * (last! - first!));
}
