import type { Pitch } from "../../../parser/pitch.ts";
import type { GlyphName } from "./glyphs.ts";
import { type Key, keyAlter } from "./key.ts";

/** Glyphs by what they do to the note, in semitones; quarter-tones are the halves. */
export const GLYPH_OF: ReadonlyMap<number, GlyphName> = new Map([
  [-2, "accidentalDoubleFlat"],
  [-1.5, "accidentalThreeQuarterTonesFlatZimmermann"],
  [-1, "accidentalFlat"],
  [-0.5, "accidentalQuarterToneFlatStein"],
  [0, "accidentalNatural"],
  [0.5, "accidentalQuarterToneSharpStein"],
  [1, "accidentalSharp"],
  [1.5, "accidentalThreeQuarterTonesSharpStein"],
  [2, "accidentalDoubleSharp"],
]);

export interface Accidental {
  readonly glyph?: GlyphName;
  /** The deviation in cents where no sign stands for it: "+14". */
  readonly cents?: string;
}

/**
 * The signs of each note of an unmeasured fragment: an accidental holds for its note alone, and a note that
 * stood altered before gets a natural for safety.
 */
export function chooseAccidentals(pitches: readonly (Pitch | undefined)[], key: Key): Accidental[] {
  const lastShown = new Map<number, number>();
  return pitches.map((pitch) => {
    if (!pitch) return {};
    const quarterTone = GLYPH_OF.has(pitch.alter + pitch.cents / 100);
    const alter = pitch.alter + (quarterTone ? pitch.cents / 100 : 0);
    const cents = Math.trunc(pitch.cents);
    const place = pitch.octave * 7 + pitch.step;
    const inKey = keyAlter(key, pitch.step);
    const needed = alter !== (lastShown.get(place) ?? inKey) || alter !== inKey;
    lastShown.set(place, alter);
    return {
      ...(needed ? { glyph: GLYPH_OF.get(alter) } : {}),
      ...(quarterTone || cents === 0 ? {} : { cents: `${cents > 0 ? "+" : "−"}${Math.abs(cents)}` }),
    };
  });
}
