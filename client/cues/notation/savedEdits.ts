import * as v from "valibot";
import { publishFields } from "../../core/pageGlobals.ts";
import type { NotationOptions, NotationSystemOptions } from "./engraving/createNotation.ts";
import { type Numbers, pairNotes, renumberGlisses, takeAlong } from "./renumber.ts";

const number = v.pipe(v.number(), v.finite());
const perNote = <T extends v.GenericSchema>(value: T) => v.optional(v.record(v.string(), value));

/** A file's path, alone or with how it is played. */
const sample = v.union([
  v.string(),
  v.object({ src: v.optional(v.string()), gain: v.optional(number), speed: v.optional(number) }),
]);
const notePlace = v.object({ stave: v.optional(number), index: number });

const staveEdits = v.object({
  noteOffsets: perNote(number),
  staffWidth: v.optional(number),
  noteheadStyles: perNote(v.string()),
  extentX: v.optional(number),
  extentStyle: v.optional(v.string()),
  articulations: perNote(v.union([v.string(), v.array(v.string())])),
  dynamics: perNote(v.string()),
  oscClickOverrides: perNote(v.boolean()),
  oscPlayheadOverrides: perNote(v.boolean()),
  oscClickDefault: v.optional(v.boolean()),
  oscPlayheadDefault: v.optional(v.boolean()),
  samples: perNote(sample),
});

const length = v.pipe(number, v.minValue(1e-6));

/** A notation that performers have written into a drawing. No cue stands behind it. */
const writtenNotation = v.object({
  /** The file it belongs to. */
  drawing: v.string(),
  /** Left end of its top line, in the drawing's units. */
  x: number,
  y: number,
  staffHeight: length,
  keysig: v.string(),
  staves: v.pipe(
    v.array(v.object({ clef: v.string(), pitches: v.array(v.string()) })),
    v.minLength(1),
    v.maxLength(12),
  ),
});

const notationEdits = v.object({
  ...staveEdits.entries,
  /** By stave, the notes that its numbers speak of: a composer may have put others between them since. */
  pitches: v.optional(v.array(v.array(v.string()))),
  written: v.optional(writtenNotation),
  /** Cue text that stands in for the score's own. */
  dslOverride: v.optional(v.string()),
  glisses: v.optional(
    v.array(
      v.object({
        id: v.optional(v.union([v.string(), number])),
        from: notePlace,
        to: notePlace,
        style: v.optional(v.string()),
      }),
    ),
  ),
  staveGap: v.optional(number),
  systemExtentX: v.optional(number),
  systemExtentStyle: v.optional(v.string()),
  systemBoxed: v.optional(v.boolean()),
});

/** What performers have changed on one stave. */
export type StaveEdits = v.InferOutput<typeof staveEdits>;

export type WrittenNotation = v.InferOutput<typeof writtenNotation>;

export type NoteSample = v.InferOutput<typeof sample>;

/** The edits of one notation; in a system each stave has its own besides. */
export type NotationSavedEntry = v.InferOutput<typeof notationEdits> & {
  readonly [stave: `stave_${number}`]: StaveEdits | undefined;
};

/** Takes edits from outside as far as they make sense; throws when they do not. */
export function readEdits(value: unknown): NotationSavedEntry {
  const staves = Object.entries(v.parse(v.record(v.string(), v.unknown()), value))
    .filter(([key]) => /^stave_\d+$/.test(key))
    .map(([key, edits]) => [key, v.parse(staveEdits, edits)]);
  return { ...v.parse(notationEdits, value), ...Object.fromEntries(staves) };
}

export interface SavedEdits {
  /** By the notation's uid; unset until somebody edits. */
  _notationPositions: Record<string, NotationSavedEntry> | undefined;
}

export const savedEdits: SavedEdits = { _notationPositions: undefined };

publishFields(savedEdits, "_notationPositions");

/** By stave, the names of its notes. */
export type Pitches = readonly (readonly string[])[];

/** By the notation's uid, the notes that stand on the score now. */
const standing = new Map<string, Pitches>();

/** To be told before the edits of these notes are asked for. */
export function noteStanding(uid: string, pitches: Pitches): void {
  standing.set(uid, pitches);
}

/** A notation's edits, with the numbers that its notes have on the score now. */
export function editsOf(uid: string): NotationSavedEntry {
  const edits = savedEdits._notationPositions?.[keyOf(uid)] ?? {};
  return followPitches(edits, standing.get(uid) ?? []);
}

export function saveEdits(uid: string, edits: NotationSavedEntry): void {
  dropEdits(keyOf(uid));
  const stamped = edits.written ? edits : withPitches(edits, standing.get(uid));
  savedEdits._notationPositions = { ...savedEdits._notationPositions, [uid]: stamped };
}

export function withPitches(edits: NotationSavedEntry, pitches: Pitches | undefined): NotationSavedEntry {
  return pitches ? { ...edits, pitches: pitches.map((notes) => [...notes]) } : edits;
}

/** The name of a notation without a uid: its shape and the number of its notes, which may have been another. */
const COUNTED = /^((?:notation|system)_(?!anon_).+_)\d+$/;

/** The name under which a notation's edits are kept. */
export function keyOf(uid: string): string {
  const all = savedEdits._notationPositions ?? {};
  const stem = Object.hasOwn(all, uid) ? null : COUNTED.exec(uid)?.[1];
  return (stem && Object.keys(all).findLast((key) => COUNTED.exec(key)?.[1] === stem)) || uid;
}

/** What has been said about each note of a stave, as they are numbered by now. */
export function renumberNotes(edits: StaveEdits, from: Numbers): StaveEdits {
  return {
    noteOffsets: takeAlong(edits.noteOffsets, from),
    noteheadStyles: takeAlong(edits.noteheadStyles, from),
    articulations: takeAlong(edits.articulations, from),
    dynamics: takeAlong(edits.dynamics, from),
    oscClickOverrides: takeAlong(edits.oscClickOverrides, from),
    oscPlayheadOverrides: takeAlong(edits.oscPlayheadOverrides, from),
    samples: takeAlong(edits.samples, from),
  };
}

/** Takes the edits of a notation over to its changed notes: each edit stays with its note, as far as that is still there. */
export function followPitches(edits: NotationSavedEntry, now: Pitches): NotationSavedEntry {
  const { pitches: before } = edits;
  if (!before || now.length === 0 || JSON.stringify(before) === JSON.stringify(now)) return edits;
  const isSystem = now.length > 1 || Object.hasOwn(edits, "stave_0");
  return now.reduce(
    (followed: NotationSavedEntry, notes, stave) => {
      const from = pairNotes(before[stave] ?? [], notes);
      const place = isSystem ? stave : undefined;
      return {
        ...withStaveEdits(followed, place, renumberNotes(staveEditsIn(followed, place), from)),
        glisses: renumberGlisses(followed.glisses, stave, from),
      };
    },
    withPitches(edits, now),
  );
}

export function dropEdits(uid: string): void {
  const { [uid]: _, ...others } = savedEdits._notationPositions ?? {};
  savedEdits._notationPositions = others;
}

/** The part of one stave; a notation without a system keeps it at the top. */
export function staveEditsIn(edits: NotationSavedEntry, stave: number | undefined): StaveEdits {
  return stave === undefined ? edits : (edits[`stave_${stave}`] ?? {});
}

export function withStaveEdits(
  edits: NotationSavedEntry,
  stave: number | undefined,
  change: StaveEdits,
): NotationSavedEntry {
  return stave === undefined
    ? { ...edits, ...change }
    : { ...edits, [`stave_${stave}`]: { ...staveEditsIn(edits, stave), ...change } };
}

/** What the drawing of a stave shows of its edits. */
export function staveDrawing(edits: StaveEdits): Partial<NotationOptions> {
  const { noteOffsets, staffWidth, noteheadStyles, extentX, extentStyle, articulations, dynamics } = edits;
  return { noteOffsets, staffWidth, noteheadStyles, extentX, extentStyle, articulations, dynamics };
}

/** Regular distance of the notes that performers write. Each stands where it was put, so it only has to be known. */
export const WRITTEN_SPACING = 1;
/** A written stave without notes, in multiples of its height. */
const EMPTY_WIDTH = 8;

export function writtenSystem({ staffHeight, keysig, staves }: WrittenNotation): NotationSystemOptions {
  const staffWidth = EMPTY_WIDTH * staffHeight;
  return { staffHeight, keysig, staffWidth, noteSpacing: WRITTEN_SPACING, staves };
}

/** What the drawing of a system shows of its edits as a whole. Without an extent of its own, its longest stave counts. */
export function systemDrawing(edits: NotationSavedEntry, staveCount: number): Partial<NotationOptions> {
  const { glisses, staveGap, systemExtentX, systemExtentStyle, systemBoxed } = edits;
  const staveExtents = Array.from({ length: staveCount }, (_, i) => edits[`stave_${i}`]?.extentX ?? 0);
  return {
    glisses,
    staveGap,
    extentX: systemExtentX ?? (Math.max(...staveExtents) || undefined),
    extentStyle: systemExtentStyle,
    boxed: systemBoxed,
  };
}
