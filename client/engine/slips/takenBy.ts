import type { NumberRange, Parameter, TextMeaning } from "../../parser/kinds/parameter.ts";

/** What a parameter takes, in a composer's words: "once, loop or alternate", "seconds, such as 2 or 0.5". */
export function takenBy({ words = [], calls = [], number, text, fields, forms = [] }: Parameter): string {
  const said = [...words, ...calls.map((call) => `${call}(…)`)];
  if (number) said.push(numbersOf(number));
  if (text === "starter") said.push(TEXTS.condition);
  if (text) said.push(TEXTS[text]);
  if (fields && !forms.includes("pattern")) said.push("several values in braces");
  if (said.length === 0) return "a pattern";
  const one = anyOf(said);
  return forms.includes("list") ? `${one}, or several in brackets` : one;
}

/** "once, loop or alternate" */
export function anyOf(words: readonly string[]): string {
  const [last = "", others] = [words.at(-1), words.slice(0, -1)];
  return others.length > 0 ? `${others.join(", ")} or ${last}` : last;
}

function numbersOf({ unit, from, to }: NumberRange): string {
  if (unit) return UNITS[unit];
  return from !== undefined && to !== undefined ? `a number from ${from} to ${to}` : "a number";
}

const UNITS: Readonly<Record<NonNullable<NumberRange["unit"]>, string>> = {
  s: "seconds, such as 2 or 0.5",
  ms: "milliseconds",
  degrees: "degrees",
  Hz: "a number of Hertz",
  units: "a length in units of the drawing",
  px: "a number of pixels",
  "px/s": "pixels a second",
  "%": "a percentage without its sign",
};

const TEXTS: Readonly<Record<TextMeaning, string>> = {
  shape: "the name of a shape",
  line: "the name of a line",
  name: "a name",
  starter: "the name of what starts it",
  condition: "a condition such as fader1.t>0.5",
  cue: "a cue in quotes",
  ease: "a curve such as inOutSine",
  colour: "a colour such as red or '#c00'",
  background: "a colour such as red or '#c00'",
  size: "a size such as 640x360",
  address: "an OSC address",
  midi: "a key or pedal such as note60 or cc64",
  "sound file": "a sound file",
  "picture file": "a picture file",
  "film file": "a film file",
  "sound folder": "a folder of sounds",
  "picture folder": "a folder of pictures",
  pitch: "a pitch such as ~A4",
  percentage: "a share of its length such as '10%'",
  any: "a text",
};
