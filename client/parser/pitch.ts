export interface Pitch {
  /** Note letter, 0 for C to 6 for B. */
  readonly step: number;
  /** Semitones that the accidental adds: -1 for a flat, 2 for a double sharp. */
  readonly alter: number;
  readonly octave: number;
  /** Deviation from the written note. */
  readonly cents: number;
}

const LETTERS = "CDEFGAB";
const SEMITONES = [0, 2, 4, 5, 7, 9, 11];
const ALTERS: Readonly<Record<string, number>> = { "": 0, "#": 1, b: -1, "##": 2, x: 2, bb: -2 };
const NOTE = /^~?([A-G])(#{1,2}|x|b{1,2})?(-?\d+)([+-]\d+)?$/i;
const MIDI_NUMBER = /^(?:~?m)?(\d+(?:\.\d+)?)$/i;

/** Reads "~A4", "Eb5", "~A4+50" or a MIDI number such as "69" or "69.5". */
export function parsePitch(text: string): Pitch | undefined {
  const midi = midiNumberIn(text);
  if (midi !== undefined) return spellMidi(midi);
  const [, letter, accidental = "", octave, cents = "0"] = NOTE.exec(text.trim()) ?? [];
  if (letter === undefined) return undefined;
  return {
    step: LETTERS.indexOf(letter.toUpperCase()),
    alter: ALTERS[accidental.toLowerCase()] ?? 0,
    octave: Number(octave),
    cents: Number(cents),
  };
}

/** The number in a pitch such as `m60.5`, whose spelling is the reader's to choose. */
export function midiNumberIn(text: string): number | undefined {
  const written = MIDI_NUMBER.exec(text.trim())?.[1];
  return written === undefined ? undefined : Number(written);
}

export function pitchToMidi({ step, alter, octave, cents }: Pitch): number {
  return (octave + 1) * 12 + SEMITONES[step]! + alter + cents / 100;
}

export function midiToFreq(midi: number): number {
  return 440 * 2 ** ((midi - 69) / 12);
}

/** "C#4", "A4+50". */
export function formatPitchName({ step, alter, octave, cents }: Pitch): string {
  const accidental = (alter < 0 ? "b" : "#").repeat(Math.abs(alter));
  const deviation = Math.trunc(cents);
  return `${LETTERS[step]}${accidental}${octave}${deviation > 0 ? "+" : ""}${deviation || ""}`;
}

/** The note with the name nearest to the key, given by its sharps (below 0: flats): in C major, 63 is E flat. */
export function spellMidi(midi: number, fifths = 0): Pitch {
  const semitone = Math.ceil(midi - 0.5);
  const lowest = fifths - 3;
  const note = lowest + modulo(semitone * 7 - lowest, 12);
  return { ...placeOnFifths(note, semitone), cents: Math.round((midi - semitone) * 100) };
}

/** Position on the line of fifths: F -1, C 0, G 1 … B 5, F sharp 6; B flat -2. */
export function fifthsOf({ step, alter }: Pick<Pitch, "step" | "alter">): number {
  return modulo(step * 2 + 1, 7) - 1 + alter * 7;
}

export function placeOnFifths(fifths: number, semitone: number): Omit<Pitch, "cents"> {
  const step = modulo(fifths * 4, 7);
  const alter = Math.floor((fifths + 1) / 7);
  return { step, alter, octave: (semitone - SEMITONES[step]! - alter) / 12 - 1 };
}

export function modulo(value: number, divisor: number): number {
  return ((value % divisor) + divisor) % divisor;
}
