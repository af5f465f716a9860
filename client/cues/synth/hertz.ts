import type { CueValue } from "../../parser/ast.ts";
import { isMidiText, midiToFreq, parsePitch, pitchToMidi } from "../../parser/pitch.ts";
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
  const name = text.trim().replace(/^~/, "");
  // A MIDI number keeps all its decimals.
  if (isMidiText(name)) return midiToFreq(Number(name.slice(1)));
  const pitch = parsePitch(name);
  return pitch && midiToFreq(pitchToMidi(pitch));
}

export function isRest(value: CueValue | undefined): boolean {
  return typeof value === "string" && /^~?r(?:est)?$/i.test(value.trim());
}

/** A list with one pitch is a single tone. */
export function isChord(value: CueValue | undefined): value is readonly CueValue[] {
  return Array.isArray(value) && value.length > 1;
}
