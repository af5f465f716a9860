import type { CueValue } from "../../parser/ast.ts";
import { midiNumberIn, midiToFreq, parsePitch, pitchToMidi } from "../../parser/pitch.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { numberIn } from "../../sound/voices/steps.ts";
import { RANGES, within } from "./ranges.ts";

const CONCERT_A = 440;

/** The Hz of `440`, `m60.5`, `~C4`, `~A4+50` or `rand(200, 400)`, and concert A for what is no pitch. */
export function hertzIn(value: CueValue | undefined): number {
  const drawn = evalMaybeRandom(value);
  const hertz = numberIn(drawn) ?? (typeof drawn === "string" ? hertzOfNote(drawn) : undefined);
  return within(RANGES.pitch, hertz ?? CONCERT_A);
}

function hertzOfNote(text: string): number | undefined {
  const pitch = parsePitch(text);
  // A MIDI number keeps all its decimals.
  return pitch && midiToFreq(midiNumberIn(text) ?? pitchToMidi(pitch));
}

export function isRest(value: CueValue | undefined): boolean {
  return typeof value === "string" && /^~?r(?:est)?$/i.test(value.trim());
}

/** A list with one pitch is a single tone. */
export function isChord(value: CueValue | undefined): value is readonly CueValue[] {
  return Array.isArray(value) && value.length > 1;
}
