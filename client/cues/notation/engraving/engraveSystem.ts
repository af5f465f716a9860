/*
 * Puts engraved staves below one another and adds what spans or surrounds them. Columns are shared
 * first, then each stave is engraved at y 0, and its box decides how far apart the staves must
 * stand. Joins and glisses follow, because they need the final heights. The frame encloses all of
 * that, and the extent line starts from the frame or, without one, from the end of each stave.
 */
import { alignColumns, type Columns, type EngravedStave, engraveStave } from "./engraveStave.ts";
import { engraveExtent } from "./extent.ts";
import { drawGliss, type Gliss, type NotePlace } from "./gliss.ts";
import { type Box, boxAround, boxOf, type Ink } from "./ink.ts";
import { chooseJoin, joinStaves } from "./join.ts";
import type { Stave } from "./stave.ts";

/** Lengths are in the notation's own units. */
export interface SystemOptions {
  /** Free space between what stands on one stave and on the next. */
  readonly staveGap?: number;
  readonly glisses?: readonly Gliss[];
  readonly extentX?: number;
  readonly extentStyle?: string;
  readonly boxed?: boolean;
  readonly boxRadius?: number;
  readonly join?: string;
}

export interface PlacedStave extends EngravedStave {
  readonly top: number;
}

export interface Engraving {
  readonly columns: Columns;
  readonly staves: readonly PlacedStave[];
  /** What belongs to no single stave. */
  readonly ink: readonly Ink[];
}

export function engraveSystem(staves: readonly Stave[], options: SystemOptions): Engraving {
  const columns = alignColumns(staves);
  const engraved = staves.map((stave) => engraveStave(stave, columns));
  const step = staveStep(engraved, options.staveGap ?? 30);
  const placed = engraved.map((stave, i) => ({ ...stave, top: i * step }));
  // Staves may differ in size; what belongs to the whole system follows the largest.
  const space = Math.max(...placed.map((stave) => stave.space));
  const spans = placed.map((stave) => [stave.top, stave.top + 4 * stave.space] as const);
  const ink = [
    ...joinStaves(spans, chooseJoin(options.join, staves.length), space),
    ...(options.glisses ?? []).flatMap((gliss) => {
      const [from, to] = [findNote(placed, gliss.from), findNote(placed, gliss.to)];
      // A gliss whose start or end note does not exist is left out, such as one from the last note
      // to the next.
      return from && to ? drawGliss(from, to, gliss.style, space) : [];
    }),
  ];
  // Measured before the frame and the extent line are added, so the frame does not enclose the
  // extent.
  const box = boxAround([...placed.map((stave) => shift(stave.box, stave.top)), ...ink.map(boxOf)]);
  const frame = options.boxed ? pad(box, space) : undefined;
  if (frame) ink.push({ kind: "frame", box: frame, radius: options.boxRadius ?? 0, width: 0.2 * space });
  if (options.extentX && options.extentX > 0) {
    // A framed system gets a single line from the middle of the frame's right side, an open one a
    // line from the middle of each stave.
    const [x, middles] = frame
      ? [frame.right, [(frame.top + frame.bottom) / 2]]
      : [columns.end, spans.map(([top, bottom]) => (top + bottom) / 2)];
    for (const y of middles) ink.push(...engraveExtent(x, y, options.extentX, options.extentStyle, space));
  }
  return { columns, staves: placed, ink };
}

/** From one top line to the next: the same all the way down, and wide enough for the fullest pair. */
function staveStep(staves: readonly EngravedStave[], gap: number): number {
  // With a bottom of 70, a gap of 30 and a next box reaching up to -15, the step is 115: the next
  // box then starts at 100, just 30 below. The last stave counts too, with 0 for the missing
  // neighbour.
  return Math.max(...staves.map(({ box }, i) => box.bottom + gap - (staves[i + 1]?.box.top ?? 0)));
}

function findNote(staves: readonly PlacedStave[], { stave = 0, index }: NotePlace) {
  const placed = staves[stave];
  const note = placed?.notes[index];
  // Only y becomes absolute here; the head inside still has its height within the stave.
  return placed && note && { ...note, y: note.y + placed.top };
}

function shift({ left, top, right, bottom }: Box, y: number): Box {
  return { left, top: top + y, right, bottom: bottom + y };
}

function pad({ left, top, right, bottom }: Box, by: number): Box {
  return { left: left - by, top: top - by, right: right + by, bottom: bottom + by };
}
