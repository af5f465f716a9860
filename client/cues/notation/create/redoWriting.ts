import { settingsOf, withSettings } from "../edit/noteSettings.ts";
import { isSame } from "../edit/ownChanges.ts";
import type { NotationSavedEntry } from "../savedEdits.ts";
import { notesOf, type WrittenNote, withNote, withoutNote } from "./writeNotes.ts";

/**
 * Does to `theirs` what has been done to `before` on this page. Two who write on one staff at the same moment, or
 * apart from each other for a while, both keep their notes.
 */
export function redoWriting(
  before: NotationSavedEntry | undefined,
  mine: NotationSavedEntry,
  theirs: NotationSavedEntry,
): NotationSavedEntry {
  const [own, others] = [mine.written, theirs.written];
  if (!own || !others || isSame(before, mine)) return theirs;
  // Others were quicker to write on a new staff than the room to confirm it.
  const was = before?.written ?? { ...own, staves: own.staves.map(({ clef }) => ({ clef, pitches: [] })) };
  const choose = <Key extends keyof typeof own>(key: Key) => (was[key] === own[key] ? others : own)[key];
  const staves = others.staves.map((stave, i) =>
    was.staves[i]?.clef === own.staves[i]?.clef
      ? stave
      : { ...stave, clef: own.staves[i]?.clef ?? stave.clef },
  );
  const whole = {
    x: choose("x"),
    y: choose("y"),
    staffHeight: choose("staffHeight"),
    keysig: choose("keysig"),
  };
  const start: NotationSavedEntry = { ...theirs, written: { ...others, ...whole, staves } };
  return staves.reduce((now, _, stave) => redoNotes(before ?? { written: was }, mine, now, stave), start);
}

function redoNotes(
  before: NotationSavedEntry,
  mine: NotationSavedEntry,
  theirs: NotationSavedEntry,
  stave: number,
): NotationSavedEntry {
  const find = (edits: NotationSavedEntry, note: WrittenNote) =>
    notesOf(edits, stave).findIndex(
      ({ pitch, at }) => pitch === note.pitch && Math.abs(at - note.at) < TREMOR,
    );
  let now = theirs;
  for (const note of notesOf(before, stave)) {
    const index = find(now, note);
    if (find(mine, note) < 0 && index >= 0) now = withoutNote(now, { stave, index });
  }
  for (const [index, note] of notesOf(mine, stave).entries()) {
    const known = find(before, note);
    if (known < 0 && find(now, note) < 0) now = withNote(now, { stave }, note);
    const place = { stave, index: find(now, note) };
    const settings = settingsOf(mine, { stave, index });
    // Of a new note all is news. One that others have deleted stays so.
    const last = known < 0 ? settingsOf(now, place) : settingsOf(before, { stave, index: known });
    if (place.index >= 0 && !isSame(settings, last)) now = withSettings(now, place, settings);
  }
  return now;
}

/** A place that has been written and read again is the same. */
const TREMOR = 1e-6;
