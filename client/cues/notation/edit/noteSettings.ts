import type { PerNote } from "../engraving/stave.ts";
import { answers } from "../noteMessage.ts";
import { type NotationSavedEntry, staveEditsIn, withStaveEdits } from "../savedEdits.ts";

/** Everything that can be said about one note, as its panel shows it; an empty text is nothing said. */
export interface NoteSettings {
  readonly notehead: string;
  readonly articulations: readonly string[];
  readonly dynamic: string;
  /** Style of the gliss to the next note. */
  readonly gliss: string;
  /** File to play with the note. */
  readonly sample: string;
  readonly click: boolean;
  readonly playhead: boolean;
  /** Length and style of the line after the whole notation that shows how long it goes on. */
  readonly extent: string;
  readonly extentStyle: string;
}

interface Place {
  readonly stave: number | undefined;
  readonly index: number;
}

export function settingsOf(edits: NotationSavedEntry, { stave, index }: Place): NoteSettings {
  const part = staveEditsIn(edits, stave);
  const articulations = part.articulations?.[index] ?? [];
  const sample = part.samples?.[index] ?? "";
  return {
    notehead: part.noteheadStyles?.[index] ?? "filled",
    articulations: typeof articulations === "string" ? articulations.split(/[\s,]+/) : articulations,
    dynamic: part.dynamics?.[index] ?? "",
    gliss: edits.glisses?.find(startsAt({ stave, index }))?.style ?? "",
    sample: typeof sample === "string" ? sample : (sample.src ?? ""),
    click: answers("click", index, part),
    playhead: answers("playhead", index, part),
    extent: String((stave === undefined ? edits.extentX : edits.systemExtentX) ?? ""),
    extentStyle: (stave === undefined ? edits.extentStyle : edits.systemExtentStyle) ?? "block",
  };
}

export function withSettings(
  edits: NotationSavedEntry,
  place: Place,
  settings: NoteSettings,
): NotationSavedEntry {
  const { stave, index } = place;
  const part = staveEditsIn(edits, stave);
  const { gliss, extent, articulations } = settings;
  const known = part.samples?.[index];
  // Whatever else is set for the file stays, such as how it is played.
  const sample = typeof known === "object" ? { ...known, src: settings.sample } : settings.sample;

  const ends = { from: { stave, index }, to: { stave, index: index + 1 } };
  const glisses = (edits.glisses ?? []).filter((other) => !startsAt(place)(other));
  if (gliss) glisses.push({ id: stave === undefined ? index : `${stave}.${index}`, ...ends, style: gliss });
  const [length, style] = extent ? [Math.max(0, Number(extent) || 0), settings.extentStyle] : [];
  return {
    ...withStaveEdits(edits, stave, {
      noteheadStyles: withNote(part.noteheadStyles, index, unless("filled", settings.notehead)),
      articulations: withNote(
        part.articulations,
        index,
        articulations.length ? [...articulations] : undefined,
      ),
      dynamics: withNote(part.dynamics, index, unless("", settings.dynamic)),
      samples: withNote(part.samples, index, settings.sample ? sample : undefined),
      oscClickOverrides: withNote(
        part.oscClickOverrides,
        index,
        unless(part.oscClickDefault ?? true, settings.click),
      ),
      oscPlayheadOverrides: withNote(
        part.oscPlayheadOverrides,
        index,
        unless(part.oscPlayheadDefault ?? true, settings.playhead),
      ),
    }),
    ...(stave === undefined
      ? { extentX: length, extentStyle: style }
      : { systemExtentX: length, systemExtentStyle: style }),
    glisses: glisses.length > 0 ? glisses : undefined,
  };
}

/** Only what differs from the usual is kept. */
function unless<T>(usual: T, value: T): T | undefined {
  return value === usual ? undefined : value;
}

function startsAt({ stave = 0, index }: Place) {
  return ({ from }: { readonly from: { readonly stave?: number; readonly index: number } }) =>
    (from.stave ?? 0) === stave && from.index === index;
}

/** Gives one note a value of its own, or takes it away. Without any, the cue's own text speaks. */
function withNote<T>(
  values: PerNote<T> = {},
  index: number,
  value: NoInfer<T> | undefined,
): Record<string, T> | undefined {
  const entries = Object.entries(values).filter(([key]) => key !== String(index));
  if (value !== undefined) entries.push([String(index), value]);
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}
