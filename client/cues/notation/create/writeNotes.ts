import { formatPitchName, modulo, parsePitch } from "../../../parser/pitch.ts";
import { chooseClef, positionOf } from "../engraving/clef.ts";
import { keyAlter, readKey } from "../engraving/key.ts";
import { renumberGlisses } from "../renumber.ts";
import {
  type NotationSavedEntry,
  renumberNotes,
  staveEditsIn,
  WRITTEN_SPACING,
  type WrittenNotation,
  withStaveEdits,
} from "../savedEdits.ts";

/**
 * A note that performers have written. The notes of a notation stand from left to right, and what has been said about one of
 * them goes with it as its number changes.
 */
export interface WrittenNote {
  readonly pitch: string;
  /** From where the first note can stand, in the notation's own units. */
  readonly at: number;
}

export interface NotePlace {
  readonly stave: number;
  readonly index: number;
}

/** Notes that are closer than this stand in one column. A share of the staff's height: about half a notehead. */
const SAME_COLUMN = 0.15;

export function notesOf(edits: NotationSavedEntry, stave: number): readonly WrittenNote[] {
  const { noteOffsets = {} } = staveEditsIn(edits, stave);
  const pitches = edits.written?.staves[stave]?.pitches ?? [];
  return pitches.map((pitch, index) => ({
    pitch,
    at: Math.max(0, index * WRITTEN_SPACING + (noteOffsets[index] ?? 0)),
  }));
}

/** Puts a note on a stave, or another in the place of one. */
export function withNote(
  edits: NotationSavedEntry,
  { stave, index }: { readonly stave: number; readonly index?: number },
  note: WrittenNote,
): NotationSavedEntry {
  const notes = notesOf(edits, stave).map((known, from) => ({ ...known, from }));
  return withNotes(
    edits,
    stave,
    index === undefined ? [...notes, { ...note, from: null }] : notes.with(index, { ...note, from: index }),
  );
}

export function withoutNote(edits: NotationSavedEntry, { stave, index }: NotePlace): NotationSavedEntry {
  const notes = notesOf(edits, stave).map((known, from) => ({ ...known, from }));
  return withNotes(edits, stave, notes.toSpliced(index, 1));
}

/** Gives a note another accidental, in semitones; halves are quarter-tones. */
export function withAlter(
  edits: NotationSavedEntry,
  { stave, index }: NotePlace,
  semitones: number,
): NotationSavedEntry {
  const note = notesOf(edits, stave)[index];
  const pitch = note && parsePitch(note.pitch);
  if (!pitch) return edits;
  const alter = Math.trunc(semitones);
  const cents = Math.round((semitones - alter) * 100);
  return withNote(
    edits,
    { stave, index },
    { ...note, pitch: `~${formatPitchName({ ...pitch, alter, cents })}` },
  );
}

/** Moves a note up the lines and spaces of its stave, or down. */
export function withSteps(
  edits: NotationSavedEntry,
  { stave, index }: NotePlace,
  steps: number,
): NotationSavedEntry {
  const { written } = edits;
  const note = notesOf(edits, stave)[index];
  const known = note && parsePitch(note.pitch);
  if (!written || !known) return edits;
  const position = positionOf(known, chooseClef(written.staves[stave]?.clef, []));
  return withNote(edits, { stave, index }, { ...note, pitch: pitchAt(position + steps, written, stave) });
}

/** Where a note near others goes, so that what sounds together stands in one column. */
export function toColumn(edits: NotationSavedEntry, at: number, but: Partial<NotePlace>): number {
  const { staves = [], staffHeight = 0 } = edits.written ?? {};
  const others = staves.flatMap((_, stave) =>
    notesOf(edits, stave).filter((_, index) => stave !== but.stave || index !== but.index),
  );
  const away = (other: WrittenNote) => Math.abs(other.at - at);
  const [nearest] = others.toSorted((one, other) => away(one) - away(other));
  return nearest && away(nearest) < staffHeight * SAME_COLUMN ? nearest.at : Math.max(0, at);
}

/** The note at a place on a stave, as the key signature has it. `position` is in half spaces above the middle line. */
export function pitchAt(position: number, { keysig, staves }: WrittenNotation, stave: number): string {
  const place = position + chooseClef(staves[stave]?.clef, []).middle;
  const step = modulo(place, 7);
  return `~${formatPitchName({ step, alter: keyAlter(readKey(keysig), step), octave: (place - step) / 7, cents: 0 })}`;
}

function withNotes(
  edits: NotationSavedEntry,
  stave: number,
  notes: readonly (WrittenNote & { readonly from: number | null })[],
): NotationSavedEntry {
  const { written } = edits;
  if (!written) return edits;
  const inOrder = notes.toSorted((one, other) => one.at - other.at);
  const numbers = inOrder.map(({ from }) => from);
  return {
    ...withStaveEdits(edits, stave, {
      ...renumberNotes(staveEditsIn(edits, stave), numbers),
      noteOffsets: Object.fromEntries(inOrder.map(({ at }, index) => [index, at - index * WRITTEN_SPACING])),
    }),
    glisses: renumberGlisses(edits.glisses, stave, numbers),
    written: {
      ...written,
      staves: written.staves.with(stave, {
        ...written.staves[stave]!,
        pitches: inOrder.map(({ pitch }) => pitch),
      }),
    },
  };
}
