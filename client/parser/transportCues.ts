/**
 * The cues that move or hold the playhead. They read single words and numbers, and pass over other values and
 * over parameters that are none of theirs.
 */
import type { CueNav, CuePause, CuePin, CueSpeed, CueStop, WrittenValue } from "./ast.ts";
import { readAddressed } from "./pageCue.ts";
import type { TokenReader } from "./tokenReader.ts";
import { readPlain, toWord } from "./values.ts";
import { readParameters, readStrictParameterList } from "./written.ts";
import type { WrittenParameter } from "./writtenValue.ts";

/** `nav(scroll@B, gap:0.5)` */
export function readNav(reader: TokenReader): CueNav {
  reader.open("LParen");
  const { arg: action, target } = readAddressed(reader);
  // The comma decides whether parameters follow; after one, at least one parameter must stand or
  // reading fails.
  const words = reader.takeIf("Comma") ? wordsOf(readParameters(reader)) : [];
  reader.close("RParen");
  // Values stay text, so `gap:0.5` gives `"0.5"`, and of two equal keys the later one wins.
  const params: Record<string, string> = Object.fromEntries(
    words.map(([key, word]) => [key, word.replace(/^["']|["']$/g, "")]),
  );
  const place = target === null ? action : `${action}@${target}`;
  // Without a uid, or with an empty one, the place names the cue: `nav(scroll@B, gap:0.5)` gets
  // the uid `scroll@B`.
  return { type: "cueNav", action, target, uid: params["uid"] || place, params };
}

/** `speed(1.5)`, `speed(1.4, dur:6, ease:linear)`, `speed(value:1.4)` */
export function readSpeed(reader: TokenReader): CueSpeed {
  reader.open("LParen");
  // `speed()` needs its own case, because `readNumberFirst` insists on a parameter when no number
  // leads.
  const { first, parameters } = reader.peek() === "RParen" ? NOTHING : readNumberFirst(reader);
  reader.close("RParen");
  passOverOthers(reader, parameters, SPEED_KEYS);
  const ease = lastOf(parameters, "ease", "easing");
  // A named value beats the leading number, so `speed(2, value:3)` gives 3. A named value that
  // cannot be read gives not-a-number, which `??` lets through, so `first` does not replace it.
  return {
    type: "cueSpeed",
    value: numberOf(parameters, "value", "speed", "multiplier") ?? first,
    add: numberOf(parameters, "add"),
    dur: SPAN.test(String(lastOf(parameters, "dur"))) ? "edge" : numberOf(parameters, "dur"),
    ease: ease === null ? null : String(ease),
    uid: lastOf(parameters, "uid"),
    loop: numberOf(parameters, "loop"),
    revtrig: numberOf(parameters, "revtrig"),
  };
}

const SPEED_KEYS = ["value", "speed", "multiplier", "add", "dur", "ease", "easing", "loop", "revtrig"];

/** Words for "as long as the element is wide". */
const SPAN = /^(?:edge|bb|extent)$/i;

/** `pause(5)`, `pause(dur:5, count:true, next:'nav(scroll@B)')`, `pause(dur:5, next:bell)` */
export function readPause(reader: TokenReader): CuePause {
  reader.open("LParen");
  const seconds = reader.takeIf("NumberLiteral");
  // A leading number must stand alone: `pause(5, count:true)` fails at the closing parenthesis.
  // Without a number, at least one parameter is required, so `pause()` fails too.
  const parameters = seconds ? [] : readParameters(reader);
  reader.close("RParen");
  passOverOthers(reader, parameters, ["dur", "count", "next"]);
  // Looks at the kind of the token instead of using `lastOf`, so a quoted `'true'` does not count
  // as true; of the numbers, only one written exactly `1` does.
  const count = parameters.findLast(({ key }) => key === "count")?.value;
  const next = lastOf(parameters, "next");
  return {
    type: "cuePause",
    dur: seconds ? Number(seconds.image) : numberOf(parameters, "dur"),
    count: count?.kind === "True" || (count?.kind === "NumberLiteral" && count.image === "1"),
    next: next === null ? null : String(next),
  };
}

/**
 * Keys listed here become numbers and those in `PIN_TEXTS` stay text; a key in neither list is
 * passed over and left out of the cue.
 */
const PIN_NUMBERS = ["dur", "glide", "margin"];
const PIN_TEXTS = ["viewport", "size", "opacity", "edge", "uid", "release", "engage", "until"];

/** `pin(30, edge:start)`, `pin(release:boxA)` */
export function readPin(reader: TokenReader): CuePin {
  reader.open("LParen");
  const { first, parameters } = readNumberFirst(reader);
  reader.close("RParen");
  passOverOthers(reader, parameters, [...PIN_NUMBERS, ...PIN_TEXTS]);
  // Only a matching pair of quotes is stripped from a text, and an opacity of `0.5` stays `"0.5"`.
  // Fields exist only for parameters that were written.
  const fields = wordsOf(parameters).flatMap(([key, word]): [string, string | number][] => {
    if (PIN_NUMBERS.includes(key)) return [[key, Number(readPlain(word))]];
    return PIN_TEXTS.includes(key) ? [[key, word.replace(/^(["'])(.*)\1$/s, "$2")]] : [];
  });
  // The spread comes last so that a written `dur` replaces the leading number; `pin(release:boxA)`
  // keeps `dur` as null.
  return { type: "cuePin", dur: first, ...Object.fromEntries(fields) };
}

/** `stop`, `stop(uid:s1)` */
export function readStop(reader: TokenReader): CueStop {
  const parameters = reader.peek() === "LParen" ? readStrictParameterList(reader) : [];
  const fields = wordsOf(parameters).map(([key, word]) => [key, readPlain(word)] as const);
  // `type` stands after the spread so that a parameter named `type` cannot change the kind of cue.
  // Other keys are all kept, hence nothing is passed over here.
  return { ...Object.fromEntries(fields), type: "cueStop" };
}

function passOverOthers(
  reader: TokenReader,
  parameters: readonly WrittenParameter[],
  own: readonly string[],
): void {
  // A uid may be missing from `own`, since the reader's `passOver` ignores it.
  for (const parameter of parameters) if (!own.includes(parameter.key)) reader.passOver(parameter);
}

interface NumberFirst {
  readonly first: number | null;
  readonly parameters: readonly WrittenParameter[];
}

const NOTHING: NumberFirst = { first: null, parameters: [] };

function readNumberFirst(reader: TokenReader): NumberFirst {
  const number = reader.takeIf("NumberLiteral");
  // A number without a comma ends the list; in both other cases `readParameters` demands at least
  // one parameter.
  const parameters = number && !reader.takeIf("Comma") ? [] : readParameters(reader);
  return { first: number ? Number(number.image) : null, parameters };
}

/** The keys and characters of the parameters that are single words, numbers or quoted texts. */
function wordsOf(parameters: readonly WrittenParameter[]): [string, string][] {
  // Lists, records, patterns, calls and sizes are dropped without an error.
  return parameters.flatMap(({ key, value }) => {
    const word = toWord(value);
    return word === undefined ? [] : [[key, word]];
  });
}

/** The parameter written last under one of these keys, or null. */
function lastOf(parameters: readonly WrittenParameter[], ...keys: string[]): WrittenValue {
  // The aliases compete by position in the text, not by their order in `keys`: `ease:linear,
  // easing:sine` gives `sine`. If the last one is a list or a call, the result is null and no
  // earlier one is used.
  const written = parameters.findLast(({ key }) => keys.includes(key));
  const word = written && toWord(written.value);
  return word === undefined ? null : readPlain(word);
}

/** The parameter's value as a number: null when nothing is written, not-a-number when it cannot be read. */
function numberOf(parameters: readonly WrittenParameter[], ...keys: string[]): number | null {
  // Keeps a missing parameter apart from an unreadable one, which `lastOf` alone would both report
  // as null.
  if (!parameters.some(({ key }) => keys.includes(key))) return null;
  return Number(lastOf(parameters, ...keys) ?? Number.NaN);
}
