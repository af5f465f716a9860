import { midiNumberIn, parsePitch, pitchToMidi, spellMidi } from "../../../parser/pitch.ts";
import { chooseAccidentals } from "./accidental.ts";
import { type Clef, chooseClef, positionOf } from "./clef.ts";
import type { GlyphName } from "./glyphs.ts";
import { type Key, readKey, readTransposition, transposeFrom } from "./key.ts";
import { ARTICULATIONS, type Articulation, NOTEHEADS } from "./marks.ts";

/** Values by note index. */
export type PerNote<T> = Readonly<Record<number, T>>;

export interface StaveOptions {
  readonly clef?: unknown;
  readonly keysig?: unknown;
  /** Semitones from sounding to written pitch, or the key of a transposing instrument. */
  readonly transposition?: unknown;
  /** From the lowest to the highest line, in the notation's own units, like all lengths here. */
  readonly staffHeight?: number;
  readonly staffWidth?: number;
  readonly noteSpacing?: number;
  /** How far each note stands from its regular place. */
  readonly noteOffsets?: PerNote<number>;
  readonly noteheadStyles?: PerNote<string>;
  readonly articulations?: PerNote<string | readonly string[]>;
  readonly dynamics?: PerNote<string>;
}

export interface Note {
  /** Half spaces above the middle line. */
  readonly position: number;
  /** Distance from the first note's regular place; none stands before that. */
  readonly offset: number;
  readonly head: GlyphName;
  readonly accidental?: GlyphName;
  /** Small text above: cents, or a pitch that nobody can read. */
  readonly label?: string;
  readonly articulations: readonly Articulation[];
  readonly dynamic?: string;
}

/** What stands on one stave, before it has a place on the paper. */
export interface Stave {
  readonly space: number;
  readonly clef: Clef;
  readonly key: Key;
  readonly notes: readonly Note[];
  readonly width?: number;
}

export function readStave(texts: readonly string[], options: StaveOptions): Stave {
  const space = positive(options.staffHeight, 40) / 4;
  const concertKey = readKey(options.keysig);
  const { key, transpose } = transposeFrom(concertKey, readTransposition(options.transposition));
  const pitches = texts.map((text) => {
    const pitch = parsePitch(text);
    return (
      pitch && transpose(midiNumberIn(text) !== undefined ? spellMidi(pitchToMidi(pitch), concertKey) : pitch)
    );
  });
  const clef = chooseClef(
    options.clef,
    pitches.filter((pitch) => pitch !== undefined),
  );
  const accidentals = clef.unpitched ? [] : chooseAccidentals(pitches, clef.keyShift === undefined ? 0 : key);
  const spacing = positive(options.noteSpacing, space * 4);
  const notes = pitches.map((pitch, i): Note => {
    const { glyph: accidental, cents } = accidentals[i] ?? {};
    return {
      position: pitch ? positionOf(pitch, clef) : 0,
      offset: Math.max(0, i * spacing + (options.noteOffsets?.[i] ?? 0)),
      head: NOTEHEADS.get(options.noteheadStyles?.[i] ?? "") ?? "noteheadBlack",
      accidental,
      label: pitch ? cents : `${texts[i]}?`,
      articulations: readArticulations(options.articulations?.[i]),
      dynamic: options.dynamics?.[i],
    };
  });
  return { space, clef, key, notes, width: options.staffWidth };
}

function positive(value: number | undefined, otherwise: number): number {
  return value !== undefined && value > 0 ? value : otherwise;
}

function readArticulations(names: string | readonly string[] = []): Articulation[] {
  const wanted = typeof names === "string" ? names.split(/[\s,]+/) : names;
  return [...ARTICULATIONS].filter(([name]) => wanted.includes(name)).map(([, articulation]) => articulation);
}
