/*
 * Computes where everything on a stave goes, as ink and boxes, without touching the page. The
 * columns are worked out first, over all staves of a system, so that signatures, first notes and
 * ends line up even where clefs or staff sizes differ. Each stave is then engraved from the heads
 * outwards: heads, accidentals, marks, and finally dynamics, since each step needs the room taken
 * by the one before. Font measures are in staff spaces and are multiplied by the stave's space; y
 * grows downwards from the top line.
 */
import { stackArticulations } from "./articulations.ts";
import { signaturePositions } from "./clef.ts";
import { GLYPHS, type GlyphName } from "./glyphs.ts";
import { type Box, boxAround, boxOf, type Ink } from "./ink.ts";
import { DYNAMICS } from "./marks.ts";
import { placeAccidentals } from "./placeAccidentals.ts";
import type { Note, Stave } from "./stave.ts";

/** Lengths in staff spaces, after the font's own recommendations. */
const LINE = 0.13;
const LEDGER_LINE = 0.16;
const LEDGER_OVERHANG = 0.4;
const CLEF_INDENT = 0.7;
const ACCIDENTAL_ROOM = 0.28;
const LABEL_GAP = 0.5;
const DYNAMICS_DROP = 2.3;

/** Columns that all staves of a system share, in the notation's own units. */
export interface Columns {
  /**
   * Left edge of the key signature, and the start of the space before the notes where there is
   * none.
   */
  readonly signature: number;
  readonly firstNote: number;
  /**
   * Where the staff lines stop.
   */
  readonly end: number;
}

export interface PlacedNote {
  readonly head: Ink & { kind: "glyph" };
  /** Middle of the notehead. */
  readonly x: number;
  readonly y: number;
  /** Half the notehead's width. */
  readonly half: number;
  /** Left edge of the accidental, or of the notehead where there is none. */
  readonly left: number;
}

/** A stave with its top line at y 0. */
export interface EngravedStave {
  readonly space: number;
  readonly ink: readonly Ink[];
  readonly notes: readonly PlacedNote[];
  readonly box: Box;
}

/**
 * Needs at least one stave, as the maximum of nothing is -Infinity. The order matters: each column
 * starts from the widest result of the one before.
 */
export function alignColumns(staves: readonly Stave[]): Columns {
  const furthest = (measure: (stave: Stave) => number) => Math.max(...staves.map(measure));
  const signature = furthest(
    ({ space, clef }) => space * (CLEF_INDENT + (clef.glyph ? widthOf(clef.glyph) + 0.8 : 0)),
  );
  const signatureEnd = furthest(({ space, clef, key }) => {
    // A count of 0 adds nothing, not even the closing gap. Two sharps at a space of 10 add 10 * (2
    // * 1.05 + 0.6) = 27.
    const count = signaturePositions(key, clef).length;
    return signature + (count && space * (count * signatureStep(key) + 0.6));
  });
  const firstNote = furthest(({ space, notes }) => {
    // A note moved to the right needs less room for its accidental before the first column, one
    // moved to the left needs more. With an accidental 1 space wide and a space of 10, an offset
    // of 5 leaves 1 + 0.28 - 0.5 = 0.78 spaces, and one of 50 leaves none.
    const room = notes.map(({ accidental, offset }) =>
      accidental ? widthOf(accidental) + ACCIDENTAL_ROOM - offset / space : 0,
    );
    return signatureEnd + space * (1.2 + Math.max(0, ...room) + widthOf("noteheadBlack") / 2);
  });
  const end = furthest(({ space, notes, width = 0 }) =>
    Math.max(width, firstNote + Math.max(0, ...notes.map((note) => note.offset)) + space * 2.5),
  );
  return { signature, firstNote, end };
}

/** From one accidental of a key signature to the next. */
function signatureStep(key: number): number {
  return key > 0 ? 1.05 : 0.95;
}

export function engraveStave(stave: Stave, columns: Columns): EngravedStave {
  const { space } = stave;
  const placed = stave.notes.map((note) => placeNote(note, columns.firstNote + note.offset, space));
  // Accidentals are placed for all notes at once, after the heads, and give back one left edge per
  // note in the same order.
  const lefts = placeAccidentals(stave.notes, placed, space);
  const notes = placed.map((note, i): PlacedNote => ({ ...note, left: lefts[i]! }));
  const heads = notes.map(({ head }) => head);
  const marks = stave.notes.flatMap((note, i) => marksOf(note, notes[i]!, space));
  const lines = staffLines(space, columns.end);
  // One line for all dynamics, under the lowest note.
  const { bottom } = boxAround([...lines, ...heads, ...marks].map(boxOf));
  const baseline = bottom + DYNAMICS_DROP * space;
  const dynamics = stave.notes.flatMap(({ dynamic }, i) =>
    dynamic ? [dynamicMark(dynamic, notes[i]!.x, baseline, space)] : [],
  );
  // Heads are missing from the ink because they are handed over in the notes, but the box has to
  // include them to keep staves apart.
  const ink = [...lines, ...header(stave, columns.signature), ...marks, ...dynamics];
  return { space, ink, notes, box: boxAround([...ink, ...heads].map(boxOf)) };
}

function staffLines(space: number, end: number): Ink[] {
  return [0, 1, 2, 3, 4].map((line) => ({
    kind: "line",
    from: [0, line * space],
    to: [end, line * space],
    width: LINE * space,
  }));
}

function header({ space, clef, key }: Stave, signatureX: number): Ink[] {
  // A key of 0 also picks the flat, which has no effect as there are no positions then.
  const name: GlyphName = key > 0 ? "accidentalSharp" : "accidentalFlat";
  const signature = signaturePositions(key, clef).map(
    (position, i): Ink => ({
      kind: "glyph",
      name,
      x: signatureX + i * signatureStep(key) * space,
      y: heightOf(position, space),
      space,
    }),
  );
  if (!clef.glyph) return signature;
  const y = heightOf(clef.position, space);
  return [{ kind: "glyph", name: clef.glyph, x: CLEF_INDENT * space, y, space }, ...signature];
}

function placeNote({ position, head }: Note, x: number, space: number): Omit<PlacedNote, "left"> {
  const half = (widthOf(head) * space) / 2;
  const y = heightOf(position, space);
  // A glyph's box need not begin at its origin, so its left edge is taken off. With a box from 0.1
  // to 1.3, a space of 10 and x 100, the origin is 100 - 6 - 1 = 93 and the head spans 94 to 106.
  const origin = x - half - GLYPHS[head].box[0] * space;
  return { head: { kind: "glyph", name: head, x: origin, y, space }, x, y, half };
}

/** All that belongs to a note but its head. */
function marksOf(note: Note, { head, x, y, left }: PlacedNote, space: number): Ink[] {
  const marks = [...ledgerLines(note, x, space), ...stackArticulations(note, x, space)];
  if (note.accidental) {
    const name = note.accidental;
    marks.push({ kind: "glyph", name, x: left - GLYPHS[name].box[0] * space, y, space });
  }
  if (note.label) {
    // Taken after the other marks are in, so that the label clears them. It never sinks below the
    // top line's clearance: min(0, top) holds it above the staff for low notes.
    const { top } = boxAround([head, ...marks].map(boxOf));
    const baseline = Math.min(0, top) - LABEL_GAP * space;
    marks.push({ kind: "text", text: note.label, x, y: baseline, size: 1.4 * space });
  }
  return marks;
}

function ledgerLines({ position, head }: Note, x: number, space: number): Ink[] {
  const half = (widthOf(head) / 2 + LEDGER_OVERHANG) * space;
  const side = Math.sign(position);
  // The staff ends at position 4 and the first ledger line is at 6. Position 5 gives 2 - 2 = 0
  // lines, 6 gives one, and 9 gives two, at 6 and 8; negative positions mirror this.
  const count = Math.max(0, Math.floor(Math.abs(position) / 2) - 2);
  return Array.from({ length: count }, (_, i) => {
    const y = heightOf(side * (6 + 2 * i), space);
    return { kind: "line", from: [x - half, y], to: [x + half, y], width: LEDGER_LINE * space };
  });
}

function dynamicMark(text: string, x: number, y: number, space: number): Ink {
  const name = DYNAMICS.get(text);
  // Text without a glyph of its own is written out in italics; its x is already the middle,
  // whereas a glyph has to be centred by its box.
  if (!name) return { kind: "text", text, x, y, size: 1.8 * space, italic: true };
  const [left, , right] = GLYPHS[name].box;
  return { kind: "glyph", name, x: x - ((left + right) / 2) * space, y, space };
}

function heightOf(position: number, space: number): number {
  // Position 4 is the top line at 0, position 0 the middle line at 2 spaces, and -4 the bottom
  // line at 4 spaces.
  return (2 - position / 2) * space;
}

function widthOf(glyph: GlyphName): number {
  const [left, , right] = GLYPHS[glyph].box;
  return right - left;
}
