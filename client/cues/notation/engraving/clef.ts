import type { Pitch } from "../../../parser/pitch.ts";
import type { GlyphName } from "./glyphs.ts";

export interface Clef {
  readonly glyph?: GlyphName;
  /** Where the glyph sits, in half spaces above the middle line. */
  readonly position: number;
  /** The note on the middle line: octave times 7 plus note letter. */
  readonly middle: number;
  /** How far key signatures lie above those of the treble clef, in half spaces; none without signature. */
  readonly keyShift?: number;
  readonly unpitched?: true;
}

const TREBLE: Clef = { glyph: "gClef", position: -2, middle: 34, keyShift: 0 };
const BASS: Clef = { glyph: "fClef", position: 2, middle: 22, keyShift: -2 };

const TREBLE_8VB: Clef = { ...TREBLE, glyph: "gClef8vb", middle: 27 };
const TREBLE_8VA: Clef = { ...TREBLE, glyph: "gClef8va", middle: 41 };
const BASS_8VB: Clef = { ...BASS, glyph: "fClef8vb", middle: 15 };
const BASS_8VA: Clef = { ...BASS, glyph: "fClef8va", middle: 29 };
const ALTO: Clef = { glyph: "cClef", position: 0, middle: 28, keyShift: -1 };
const TENOR: Clef = { glyph: "cClef", position: 2, middle: 26, keyShift: 1 };
const PERCUSSION: Clef = { glyph: "unpitchedPercussionClef1", position: 0, middle: 34, unpitched: true };

const CLEFS: readonly (readonly [names: string, clef: Clef])[] = [
  ["treble g violin", TREBLE],
  ["treble8vb treble8 g8vb g8", TREBLE_8VB],
  ["treble8va g8va", TREBLE_8VA],
  ["bass f", BASS],
  ["bass8vb bass8 f8vb f8", BASS_8VB],
  ["bass8va f8va", BASS_8VA],
  ["alto c viola", ALTO],
  ["tenor", TENOR],
  ["percussion perc neutral", PERCUSSION],
  ["none", { position: 0, middle: TREBLE.middle }],
];

/** The named clef; without a known name treble or bass, whichever takes fewer ledger lines. */
export function chooseClef(name: unknown, pitches: readonly Pitch[]): Clef {
  const plain = String(name ?? "")
    .toLowerCase()
    .replaceAll(/[\s_-]/g, "");
  const named = CLEFS.find(([names]) => names.split(" ").includes(plain));
  if (named) return named[1];
  const distance = (clef: Clef) =>
    pitches.reduce((sum, pitch) => sum + Math.max(0, Math.abs(positionOf(pitch, clef)) - 5), 0);
  return distance(BASS) < distance(TREBLE) ? BASS : TREBLE;
}

/** Half spaces above the middle line. */
export function positionOf({ octave, step }: Pitch, clef: Clef): number {
  return octave * 7 + step - clef.middle;
}

const SHARPS = [4, 1, 5, 2, -1, 3, 0];
const FLATS = [0, 3, -1, 2, -2, 1, -3];
/** Sharps in the tenor clef start low, so that none needs a ledger line. */
const TENOR_SHARPS = [-2, 2, -1, 3, 0, 4, 1];

/** Positions of a key signature's accidentals, from left to right. */
export function signaturePositions(key: number, { keyShift }: Clef): readonly number[] {
  if (keyShift === undefined) return [];
  if (key > 0 && keyShift === 1) return TENOR_SHARPS.slice(0, key);
  return (key > 0 ? SHARPS : FLATS).slice(0, Math.abs(key)).map((position) => position + keyShift);
}
