/**
 * What written values come to. Most cues read them with `toValue`; the audio family and `osc(...)` have a reader for their
 * calls, and the cues that know words and numbers alone use `toWord`.
 */
import type {
  CueArg,
  CueParams,
  CueValue,
  FuncCallValue,
  OscFuncValue,
  OscNumber,
  OscValue,
  PatternValue,
  WrittenValue,
} from "./ast.ts";
import type { Token } from "./lexer.ts";
import { maybeConvertLink, maybeConvertToCondition } from "./signalReferences.ts";
import type { Written, WrittenCall, WrittenParameter, WrittenPattern, WrittenStep } from "./writtenValue.ts";

export function toValue(written: Written): CueValue {
  switch (written.kind) {
    case "list":
      return written.items.map(toValue);
    case "record":
      return toRecord(written.entries, toValue);
    case "pattern":
      return toPattern(written);
    case "call":
      return toCall(written);
    case "size":
      return written.image;
    default:
      return toScalar(written);
  }
}

function toScalar(token: Token): WrittenValue {
  switch (token.kind) {
    case "NumberLiteral":
      return Number(token.image);
    case "StringLiteral":
      return token.image.slice(1, -1);
    case "True":
      return true;
    case "False":
      return false;
    default:
      return token.image;
  }
}

/** The last of several parameters with one key counts. */
export function toRecord<Value>(
  parameters: readonly WrittenParameter[],
  read: (written: Written, key: string) => Value,
): Readonly<Record<string, Value>> {
  return Object.fromEntries(parameters.map(({ key, value }) => [key, read(value, key)]));
}

/** Parameters whose values may follow a signal, with `if:` read as a condition. */
export function toArgs(parameters: readonly WrittenParameter[]): CueArg[] {
  return parameters.map(({ key, value }) => ({
    type: key,
    value: conditionOr(key, maybeConvertLink(toValue(value))),
  }));
}

export function conditionOr(key: string, value: CueValue): CueValue {
  return key === "if" && typeof value === "string" ? maybeConvertToCondition(value) : value;
}

const RANDOM_CALLS: ReadonlySet<string> = new Set(["rand", "irand", "birand"]);

function toCall({ name, args }: WrittenCall): FuncCallValue {
  const values = args.map(toValue);
  const numbers = values.filter((value) => typeof value === "number");
  const isRange = RANDOM_CALLS.has(name) && numbers.length >= 2;
  return { type: "funcCall", name, args: isRange ? numbers.slice(0, 2) : values };
}

function toPattern({ name, steps }: WrittenPattern): PatternValue {
  const values = steps.map(toStep);
  const last = values.at(-1);
  if (values.length < 2 || typeof last !== "number")
    return { type: "pattern", name, values, repeats: Infinity };
  return { type: "pattern", name, values: values.slice(0, -1), repeats: last };
}

function toStep(step: WrittenStep): CueValue {
  switch (step.kind) {
    case "pattern":
      return toPattern(step);
    case "call":
      return toCall(step);
    case "chord":
      return step.steps.map(toStep);
    case "synthStep":
      return { type: "synthConfig", args: toConfig(step.parameters) };
    case "pageStep":
      return { page: step.page, dur: step.dur };
    case "group":
      return null;
    default:
      return step.kind === "Identifier" && step.image === "inf" ? Infinity : toScalar(step);
  }
}

function toConfig(parameters: readonly WrittenParameter[]): CueParams {
  return Object.fromEntries(toArgs(parameters).map(({ type, value }) => [type, value]));
}

/** Reads an argument of a sound cue. Within a call only numbers and quoted texts count; all else is read by `toValue`. */
export function toAudioValue(written: Written): CueValue {
  if (written.kind !== "call") return toValue(written);
  const args = written.args.map((arg) =>
    arg.kind === "NumberLiteral" || arg.kind === "StringLiteral" ? toScalar(arg) : null,
  );
  return { type: "funcCall", name: written.name.toLowerCase(), args };
}

/** Calls name pitches and random numbers; lists, patterns and records mean nothing in a message. */
export function toOscValue(written: Written): OscValue {
  if (written.kind === "call") return toOscCall(written);
  const word = toWord(written);
  return word === undefined ? null : readPlain(word.replace(/^"|"$/g, ""));
}

function toOscCall(call: WrittenCall): OscFuncValue {
  const name = call.name.toLowerCase();
  const args = call.args.map(toOscNumber);
  const [first, second] = args;
  if (args.length === 1 && first != null && (name === "hz" || name === "midi"))
    return { type: name, value: first };
  if (args.length === 2 && first != null && second != null) {
    if (name === "deg") return { type: name, degree: first, octave: second };
    const isRandom = name === "rand" || name === "irand" || name === "birand";
    if (isRandom && typeof first === "number" && typeof second === "number")
      return { type: name, min: first, max: second };
  }
  return { type: "func", name, args: args.map((arg) => (typeof arg === "number" ? arg : null)) };
}

function toOscNumber(written: Written): OscNumber | null {
  if (written.kind === "NumberLiteral") return Number(written.image);
  const value = written.kind === "call" ? toOscCall(written) : null;
  return value && "min" in value ? value : null;
}

/** The characters of a value that is a single word, number or quoted text, quotes included. */
export function toWord(written: Written): string | undefined {
  switch (written.kind) {
    case "list":
    case "record":
    case "pattern":
    case "call":
    case "size":
      return undefined;
    default:
      return written.image;
  }
}

/** Reads the characters of a value: a quoted text stays text, otherwise numbers and booleans are told apart. */
export function readPlain(characters: string): WrittenValue {
  const text = characters.trim();
  const unquoted = /^(["'])(.*)\1$/s.exec(text)?.[2];
  if (unquoted !== undefined) return unquoted;
  if (text === "true" || text === "false") return text === "true";
  const number = Number(text);
  return text === "" || Number.isNaN(number) ? text : number;
}
