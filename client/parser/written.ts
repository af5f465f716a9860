/**
 * Values and parameters as they stand in the text: which forms may be written where. What they come to is
 * for `values.ts`, since one word means different things to different cues.
 */
import type { PatternName } from "./ast.ts";
import type { Token, TokenKind } from "./lexer.ts";
import type { TokenReader } from "./tokenReader.ts";
import type { Written, WrittenCall, WrittenParameter, WrittenPattern, WrittenStep } from "./writtenValue.ts";

/** The parameter names and the forms of value that a family of cues admits. */
export interface ParameterRules {
  /**
   * Admits undefined so that the result of `peek`, which is undefined past the end, can be looked
   * up directly.
   */
  readonly keys: ReadonlySet<TokenKind | undefined>;
  readonly values: ReadonlySet<ValueForm | undefined>;
}

/**
 * Token kinds stand for values of a single token. The other names stand for forms that `readValue`
 * or `readTrigger` must recognise from several tokens or from the key.
 */
type ValueForm =
  | TokenKind
  | "list"
  | "record"
  | "pattern"
  | "size"
  | "call"
  /** `midi(60)` */
  | "midiCall"
  /** `trig:osc`, `trig:midi`, `midi:cc64@1` */
  | "trigger";

const SCALARS = ["NumberLiteral", "StringLiteral", "NoteLiteral", "True", "False", "Identifier"] as const;
/**
 * Has no `"record"`, so a record cannot stand directly in another one. `ITEM_FORMS` builds on this
 * list, which keeps records out of lists and call arguments as well.
 */
const RECORD_FORMS = ["list", "pattern", "call", "midiCall", ...SCALARS] as const;
const ITEM_FORMS = [...RECORD_FORMS, "HexColor", "OscAddr"] as const;

const COMMON: ParameterRules = {
  keys: new Set([
    "Identifier",
    "osc",
    "oscCtrl",
    "oscCtrlNode",
    "pin",
    "audio",
    "fade",
    "scale",
    "rotate",
    "stop",
    "XParam",
  ]),
  values: new Set([...ITEM_FORMS, "record", "size", "RangeLiteral", "Condition"]),
};

export const ANIMATION: ParameterRules = {
  keys: new Set(["Identifier", "rotate", "osc", "pin", "midi"]),
  values: new Set([...ITEM_FORMS, "Condition", "trigger"]),
};

/** `scale(x:[1, 2])`: the letter is a word of its own. */
export const ANIMATION_WITH_X: ParameterRules = {
  ...ANIMATION,
  keys: new Set([...ANIMATION.keys, "XParam"]),
};

export const FADE: ParameterRules = {
  keys: new Set(["Identifier", "pin", "osc", "midi"]),
  values: new Set([
    "call",
    "NumberLiteral",
    "OscAddr",
    "StringLiteral",
    "True",
    "False",
    "Identifier",
    "stop",
    "Condition",
    "trigger",
  ]),
};

export const VIDEO: ParameterRules = {
  keys: new Set(["Identifier", "audio", "pin"]),
  values: new Set([
    "size",
    "list",
    "pattern",
    "call",
    "NumberLiteral",
    "StringLiteral",
    "Identifier",
    "Condition",
  ]),
};

const RECORD: ParameterRules = { keys: new Set(["Identifier"]), values: new Set(RECORD_FORMS) };
const ITEMS: ParameterRules["values"] = new Set(ITEM_FORMS);

/** True when a parameter comes next: a name of the family and a colon. */
export function isParameterNext(reader: TokenReader, ahead = 0, rules = COMMON): boolean {
  // Needs both tokens, since the same word without a colon may be a value. Nothing is taken, so
  // callers can ask before they choose a reader.
  return rules.keys.has(reader.peek(ahead)) && reader.peek(ahead + 1) === "Colon";
}

export function readParameter(reader: TokenReader, rules = COMMON): WrittenParameter {
  if (!rules.keys.has(reader.peek())) reader.fail("a parameter name");
  const { image: key, start } = reader.take();
  reader.expect("Colon", '":"');
  const trigger = rules.values.has("trigger") ? readTrigger(reader, key) : undefined;
  const value = trigger ?? readValue(reader, rules.values);
  // `end` is read after the value has been taken, so the range runs from the key to the value's
  // last character.
  const parameter = { key, value, start, end: reader.end };
  // Called for nested parameters too; the reader keeps only those that lie in the cue's own
  // parentheses.
  reader.note(parameter);
  return parameter;
}

export function readParameters(reader: TokenReader, rules = COMMON): WrittenParameter[] {
  return reader.separated(() => readParameter(reader, rules));
}

/** Parameters in parentheses; a comma too many before the closing one does no harm. */
export function readParameterList(reader: TokenReader): WrittenParameter[] {
  const parameters: WrittenParameter[] = [];
  reader.open("LParen");
  // Lets a lone comma pass, as in `(,)`.
  if (reader.peek(1) === "RParen") reader.takeIf("Comma");
  while (reader.peek() !== "RParen") {
    parameters.push(readParameter(reader));
    // After a comma the loop looks for `)` again, which is how `(a:1,)` ends well. Without a comma
    // it stops, and `close` reports whatever else stands there.
    if (!reader.takeIf("Comma")) break;
  }
  reader.close("RParen");
  return parameters;
}

/** Parameters in parentheses, where a comma always announces another one. */
export function readStrictParameterList(reader: TokenReader, rules = COMMON): WrittenParameter[] {
  reader.open("LParen");
  // `(a:1,)` fails here, because the comma makes `readParameters` ask for another parameter name.
  const parameters = reader.peek() === "RParen" ? [] : readParameters(reader, rules);
  reader.close("RParen");
  return parameters;
}

/** A value without a name, as at the start of `rotate(90)`. */
export function readItem(reader: TokenReader): Written {
  // Uses the same forms for every family, so the rules of a parameter do not reach into its lists
  // and calls.
  return readValue(reader, ITEMS);
}

function readValue(reader: TokenReader, forms: ParameterRules["values"]): Written {
  const kind = reader.peek();
  const next = reader.peek(1);
  // Anything with a parenthesis is tried before single tokens; otherwise `rand` of `rand(0, 5)`
  // would be taken as a word and `(` left over.
  if (next === "LParen") {
    if (kind === "PatternName" && forms.has("pattern")) return readPattern(reader);
    if (kind === "Identifier" && forms.has("call")) return readCall(reader);
    if (kind === "midi" && forms.has("midiCall")) return readCall(reader);
  }
  if (kind === "LBracket" && forms.has("list")) return readList(reader);
  if (kind === "LBrace" && forms.has("record")) return readRecord(reader);
  // Must precede the check for single tokens, or `640x480` would end after 640.
  if (kind === "NumberLiteral" && next === "XParam" && forms.has("size")) return readSize(reader);
  if (forms.has(kind)) return reader.take();
  // A word that opens a cue elsewhere, as in `uid:fade` or `on:stop`.
  const isWord = /^(?!true$|false$)[a-z]/i.test(reader.word);
  // The changed kind makes later readers treat the token as a plain word. `true` and `false` are
  // excluded, so a family without booleans, such as `VIDEO`, rejects them instead of reading them
  // as text. A following colon or parenthesis means that the word is no plain value.
  if (isWord && next !== "Colon" && next !== "LParen" && forms.has("Identifier"))
    return { ...reader.take(), kind: "Identifier" };
  return reader.fail("a value");
}

/**
 * Only peeks until the form is certain, so that on undefined the reader still stands at the value
 * and `readValue` can start there.
 */
function readTrigger(reader: TokenReader, key: string): Token | undefined {
  const kind = reader.peek();
  const next = reader.peek(1);
  if (key === "trig" && (kind === "osc" || kind === "midi") && next !== "LParen") return reader.take();
  if (kind !== "Identifier" || next !== "At" || reader.peek(2) !== "NumberLiteral") return undefined;
  const word = reader.take();
  reader.take();
  // Joins three tokens into one that keeps the kind and start of the word: `cc64`, `@` and `1`
  // become `cc64@1`.
  return { ...word, image: `${word.image}@${reader.take().image}` };
}

function readList(reader: TokenReader): Written {
  reader.open("LBracket");
  const items = reader.peek() === "RBracket" ? [] : reader.separated(readItem);
  reader.close("RBracket");
  return { kind: "list", items };
}

function readRecord(reader: TokenReader): Written {
  reader.open("LBrace");
  // Entries take only identifiers as keys, whatever the family around them admits.
  const entries = reader.peek() === "RBrace" ? [] : readParameters(reader, RECORD);
  reader.close("RBrace");
  return { kind: "record", entries };
}

function readCall(reader: TokenReader): WrittenCall {
  const name = reader.take().image;
  reader.open("LParen");
  const args = reader.peek() === "RParen" ? [] : reader.separated(readItem);
  reader.close("RParen");
  return { kind: "call", name, args };
}

function readSize(reader: TokenReader): Written {
  const width = reader.take().image;
  // Drops the `x` between the numbers; a width without a height fails in the next step.
  reader.take();
  return { kind: "size", image: `${width}x${reader.expect("NumberLiteral", "a height").image}` };
}

function readPattern(reader: TokenReader): WrittenPattern {
  // The lexer gives this kind to the pattern names alone.
  const name = reader.take().image as PatternName;
  reader.open("LParen");
  // At least one step is required, unlike in a list or a call, which may be empty.
  const steps = reader.separated(readStep);
  reader.close("RParen");
  return { kind: "pattern", name, steps };
}

const STEP_TOKENS: ReadonlySet<TokenKind | undefined> = new Set([
  "NoteLiteral",
  "HexColor",
  "Identifier",
  "NumberLiteral",
]);

/**
 * Steps nest through chords, groups and patterns. Each level passes through `reader.open`, whose
 * limit on depth also bounds this recursion.
 */
export function readStep(reader: TokenReader): WrittenStep {
  const kind = reader.peek();
  const next = reader.peek(1);
  switch (kind) {
    case "PatternName":
      return readPattern(reader);
    case "synth":
      reader.take();
      // Reads the lenient list, so a trailing comma is allowed here.
      return { kind: "synthStep", parameters: readParameterList(reader) };
    case "LBracket": {
      reader.open("LBracket");
      const steps = reader.separated(readStep);
      reader.close("RBracket");
      return { kind: "chord", steps };
    }
    case "LParen": {
      reader.open("LParen");
      // A group holds exactly one step; a comma inside it fails at the closing parenthesis.
      const step = readStep(reader);
      reader.close("RParen");
      return { kind: "group", step };
    }
  }
  // Checked before single tokens, since the page name alone would pass as a step: `B:4` gives page
  // `B` with `dur` 4.
  if (kind === "Identifier" && next === "Colon") {
    const page = reader.take().image;
    reader.take();
    return { kind: "pageStep", page, dur: Number(reader.expect("NumberLiteral", "seconds").image) };
  }
  // The arguments of a call are items, not steps, so a chord or a page with seconds cannot stand
  // among them.
  if (next === "LParen" && (kind === "Identifier" || kind === "midi")) return readCall(reader);
  if (STEP_TOKENS.has(kind)) return reader.take();
  return reader.fail("a step of the pattern");
}
