import { within01 } from "../../../common/within01.ts";
import type { CueArg, OscNumber, OscValue } from "../../parser/ast.ts";
import type { VisualSample } from "../../score/visualSample.ts";

/** Pitch types of a message's first argument. */
const NO_PITCH = 0;
const SCALE_DEGREE = 1;
const FREQUENCY = 2;
const MIDI_NUMBER = 3;
const CONTROL_VALUE = 4;

/** Parameters that do not describe the sound. */
const SETTINGS: ReadonlySet<string> = new Set([
  "addr",
  "uid",
  "trig",
  "init",
  "dur",
  "gate",
  "flash",
  "flashdur",
  "root",
  "if",
  "tdelay",
]);

/** Screen area, in square px, that reads as a density of 0 and of 1. */
const THIN = 9;
const DENSE = 2500;

/**
 * The arguments of one OSC event: pitch type, its two values, size, envelope, density, and the root when one is
 * written. A text names what is seen and heard, such as `pitch:y`; any other value is taken as it is.
 */
export function oscArguments(
  args: readonly CueArg<OscValue>[],
  sample: VisualSample,
  pixelArea: number,
  random: () => number,
): number[] {
  const written = new Map(args.map(({ type, value }) => [type, value]));
  const seen = (key: string): number | undefined => {
    const source = SETTINGS.has(key) ? undefined : written.get(key);
    return typeof source === "string" && Object.hasOwn(sample, source)
      ? sample[source as keyof VisualSample]
      : undefined;
  };
  const amp = evaluate(written.get("amp"), random);
  const root = evaluate(written.get("root"), random);
  return [
    ...pitchOf(written.get("pitch"), sample, random),
    rounded(amp ?? seen("size") ?? sample.size),
    rounded(seen("env") ?? seen("width") ?? sample.width),
    rounded(seen("density") ?? within01((pixelArea - THIN) / (DENSE - THIN))),
    ...(root === undefined ? [] : [root]),
  ];
}

function pitchOf(pitch: OscValue | undefined, sample: VisualSample, random: () => number): number[] {
  if (pitch === "y") return [CONTROL_VALUE, sample.y, 0];
  if (pitch !== null && typeof pitch === "object") {
    const draw = (number: OscNumber) => drawn(number, random);
    if (pitch.type === "deg")
      return [SCALE_DEGREE, Math.round(draw(pitch.degree)), Math.round(draw(pitch.octave))];
    if (pitch.type === "hz") return [FREQUENCY, draw(pitch.value), 0];
    if (pitch.type === "midi") return [MIDI_NUMBER, draw(pitch.value), 0];
  }
  const value = evaluate(pitch, random);
  return value === undefined ? [NO_PITCH, 0, 0] : [CONTROL_VALUE, value, 0];
}

/** The number that a value stands for at this firing. */
export function evaluate(value: OscValue | undefined, random: () => number): number | undefined {
  if (typeof value === "number") return Number.isFinite(value) ? value : undefined;
  if (typeof value !== "object" || value === null) return undefined;
  if (value.type === "deg") return 12 * drawn(value.octave, random) + drawn(value.degree, random);
  return "min" in value ? drawn(value, random) : undefined;
}

function drawn(number: OscNumber, random: () => number): number {
  if (typeof number === "number") return number;
  const { type, min, max } = number;
  if (type === "irand") return Math.floor(min + random() * (max - min + 1));
  const value = min + random() * (max - min);
  return type === "birand" && random() < 0.5 ? -value : value;
}

function rounded(value: number): number {
  return Math.round(value * 1000) / 1000;
}
