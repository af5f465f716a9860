import {
  fifthsOf,
  modulo,
  type Pitch,
  parsePitch,
  pitchToMidi,
  placeOnFifths,
} from "../../../parser/pitch.ts";

/** A key is its number of sharps, or below 0 of flats: 0 for C major and A minor, -3 for E flat major. */
export type Key = number;

const KEY_NAME = /^([a-g][#b]?)\s*(m|min|minor)?(?:maj|major)?$/i;

/** Reads "D", "Bb", "F#m", "c minor", "3#", "2b", or the number itself. Anything else is no signature. */
export function readKey(value: unknown): Key {
  const text = String(value ?? "").trim();
  const [, count, sign] = /^([+-]?\d)(#|b)?$/.exec(text) ?? [];
  if (count !== undefined) return clampKey(sign === "b" ? -Number(count) : Number(count));
  const [, tonic, minor] = KEY_NAME.exec(text) ?? [];
  const pitch = tonic === undefined ? undefined : parsePitch(`${tonic}4`);
  return pitch ? clampKey(fifthsOf(pitch) - (minor ? 3 : 0)) : 0;
}

function clampKey(fifths: number): Key {
  if (fifths > 7) return fifths - 12;
  return fifths < -7 ? fifths + 12 : fifths;
}

/** What the signature does to a note letter, in semitones. */
export function keyAlter(key: Key, step: number): number {
  return Math.floor((key - fifthsOf({ step, alter: 0 }) + 5) / 7);
}

/** Semitones from sounding to written pitch: a number, or the key of a transposing instrument ("Bb" is 2, "F" is 7). */
export function readTransposition(value: unknown): number {
  const semitones = Number(value ?? 0);
  if (Number.isFinite(semitones)) return Math.round(semitones);
  const pitch = parsePitch(`${String(value).trim()}4`);
  return pitch ? modulo(-pitchToMidi(pitch), 12) : 0;
}

export interface Transposition {
  readonly key: Key;
  readonly transpose: (pitch: Pitch) => Pitch;
}

/** Moves key and notes by the same interval, and to the enharmonic key where one needs fewer accidentals. */
export function transposeFrom(key: Key, semitones: number): Transposition {
  if (semitones === 0) return { key, transpose: (pitch) => pitch };
  const interval = modulo(semitones * 7 + 5, 12) - 5;
  const written =
    key + interval > 6 ? key + interval - 12 : key + interval < -6 ? key + interval + 12 : key + interval;
  const shift = written - key;
  return {
    key: written,
    transpose(pitch) {
      const fifths = fifthsOf(pitch) + shift;
      const simplest = fifths > 12 ? fifths - 12 : fifths < -8 ? fifths + 12 : fifths;
      const semitone = pitchToMidi({ ...pitch, cents: 0 }) + semitones;
      return { ...placeOnFifths(simplest, semitone), cents: pitch.cents };
    },
  };
}
