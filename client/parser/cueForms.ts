/** Reads a cue into its tree, in the form that the record of its kind names. */
import type {
  ArgsCue,
  ArgsOf,
  CueArg,
  CueAst,
  CueButton,
  CueOf,
  CueOsc,
  CueParams,
  CueUi,
  CueValue,
} from "./ast.ts";
import { CUE_KINDS, type CueType, type CueTypeWith } from "./kinds/cueKinds.ts";
import { isReserved, TYPE_BY_WORD } from "./kinds/cueWords.ts";
import { readAudio, readAudioImpulse, readAudioPool, readNotation, readVideo } from "./mediaCues.ts";
import { readPage } from "./pageCue.ts";
import { maybeConvertLink } from "./signalReferences.ts";
import type { TokenReader } from "./tokenReader.ts";
import { readNav, readPause, readPin, readSpeed, readStop } from "./transportCues.ts";
import { toArgs, toOscValue, toRecord, toValue } from "./values.ts";
import {
  ANIMATION,
  ANIMATION_WITH_X,
  FADE,
  isParameterNext,
  type ParameterRules,
  readItem,
  readParameter,
  readParameterList,
  readParameters,
  readStrictParameterList,
} from "./written.ts";
import type { WrittenParameter } from "./writtenValue.ts";

export function readCue(reader: TokenReader): CueAst {
  if (reader.takeIf("Cue")) reader.expect("Colon", '":"');
  const word = reader.image;
  const type = TYPE_BY_WORD.get(word);
  // A word that is a cue's only before a parenthesis, and has none, is an ordinary one.
  if (!type || (reader.peek() === "Identifier" && isReserved(word))) return reader.fail("a cue");
  const { start } = reader.take();
  return reader.within({ type, start }, () =>
    isOwnForm(type) ? OWN_FORMS[type](reader) : readArgs(reader, type as ArgsFormType),
  );
}

type OwnFormType = CueTypeWith<{ form: "own" }>;
type ArgsFormType = Exclude<CueType, CueTypeWith<{ form: "own" | "none" }>>;

const OWN_FORMS: { readonly [Type in OwnFormType]: (reader: TokenReader) => CueOf<Type> } = {
  cueAudio: readAudio,
  cueAudioImpulse: readAudioImpulse,
  cueAudioPool: readAudioPool,
  cueButton: readButton,
  cueFade: readFade,
  cueNav: readNav,
  cueNotation: readNotation,
  cueOsc: readOsc,
  cuePage: readPage,
  cuePause: readPause,
  cuePin: readPin,
  cueSpeed: readSpeed,
  cueStop: readStop,
  cueUi: readUi,
  cueVideo: readVideo,
};

function isOwnForm(type: CueType): type is OwnFormType {
  return type in OWN_FORMS;
}

/** The forms that any kind can have. */
function readArgs(reader: TokenReader, type: ArgsFormType): ArgsCue {
  const { form, parameters } = CUE_KINDS[type];
  const isStrict = form === "strict";
  const args =
    form === "value first"
      ? readValueFirst(reader, "x" in parameters ? ANIMATION_WITH_X : ANIMATION)
      : toArgs(isStrict ? readStrictParameterList(reader) : readParameterList(reader));
  return argsTree(type, args) as ArgsCue;
}

/** Names that mean nothing to the kind stand in its tree as well: no code of its cue asks for them. */
function argsTree<Type extends CueType>(type: Type, args: readonly CueArg[]) {
  return { type, args: args as ArgsOf<Type> };
}

/** `rotate(90, dur:2)` or `rotate(dur:2)`; the comma after the first value may be left out. */
function readValueFirst(reader: TokenReader, rules: ParameterRules): CueArg[] {
  reader.open("LParen");
  const args: CueArg[] = [];
  if (!isParameterNext(reader, 0, rules)) {
    const { start } = reader;
    const value = readItem(reader);
    reader.note({ key: "values", value, start, end: reader.end });
    args.push({ type: "values", value: toValue(value) });
    reader.takeIf("Comma");
  }
  if (reader.peek() !== "RParen") args.push(...toArgs(readParameters(reader, rules)));
  reader.close("RParen");
  return args;
}

function readFade(reader: TokenReader): CueOf<"cueFade"> {
  const parameters = readStrictParameterList(reader, FADE);
  return argsTree(
    "cueFade",
    parameters.map(({ key, value }) => ({ type: key, value: maybeConvertLink(toValue(value)) })),
  );
}

/** `ui('#panel', opacity:0.5, trigger:audio(src:a.wav))` */
function readUi(reader: TokenReader): CueUi {
  reader.open("LParen");
  const selector = reader.takeIf("StringLiteral");
  if (selector) reader.note({ key: "selector", value: selector, start: selector.start, end: reader.end });
  reader.takeIf("Comma");
  const parameters = reader.peek() === "RParen" ? [] : reader.separated(readUiParameter);
  reader.close("RParen");
  const args = toArgs(parameters.filter((parameter) => "value" in parameter));
  if (selector) args.unshift({ type: "selector", value: toValue(selector) });
  const triggerAst = parameters.findLast((parameter) => "trigger" in parameter)?.trigger;
  return { ...argsTree("cueUi", args), ...(triggerAst && { triggerAst }) };
}

function readUiParameter(reader: TokenReader): WrittenParameter | { trigger: CueAst } {
  const start = reader.peek(2);
  const isCue = start === "Cue" || start === "Identifier" || isReserved(start);
  if (reader.image !== "trigger" || reader.peek(1) !== "Colon" || !isCue) return readParameter(reader);
  reader.take();
  reader.take();
  return { trigger: readCue(reader) };
}

/**
 * `button(label:"Go", trigger:nav(page3), tooltip:'open it', style(color:red))`. Its label, cue and looks are known by
 * their places, whatever somebody calls them.
 */
function readButton(reader: TokenReader): CueButton {
  reader.open("LParen");
  let label: CueValue | undefined;
  if (reader.peek() === "Identifier" && reader.peek(1) === "Colon" && reader.peek(2) === "StringLiteral") {
    const { start } = reader.take();
    reader.take();
    const value = reader.take();
    reader.note({ key: "label", value, start, end: reader.end });
    label = toValue(value);
    reader.expect("Comma", '"trigger" and the cue that it starts');
  }
  reader.expect("Identifier", '"trigger"');
  reader.expect("Colon", '":"');
  const trigger = readCue(reader);
  const parameters: WrittenParameter[] = [];
  while (reader.peek() === "Comma" && isParameterNext(reader, 1)) {
    reader.take();
    parameters.push(readParameter(reader));
  }
  const style = reader.takeIf("Comma") && readStyle(reader);
  reader.close("RParen");
  const own = toRecord(parameters, toValue);
  return {
    type: "cueButton",
    label: String(label ?? own["label"] ?? ""),
    triggerAst: { uid: null, ...trigger },
    opt: { ...own, ...(style && { style }) },
  };
}

function readStyle(reader: TokenReader): CueParams {
  const { start } = reader.expect("Identifier", "a parameter or a style");
  reader.open("LParen");
  const entries = readParameters(reader);
  reader.close("RParen");
  reader.note({ key: "style", value: { kind: "record", entries }, start, end: reader.end });
  return toRecord(entries, toValue);
}

/** `osc(addr:/voice, pitch:midi(60))`; parameters may also follow the parentheses, but not those of a button around it. */
function readOsc(reader: TokenReader): CueOsc {
  const parameters = readParameterList(reader);
  while (reader.peek() === "Comma" && !isOfButton(reader)) {
    reader.take();
    parameters.push(readParameter(reader));
  }
  return {
    type: "cueOsc",
    args: parameters.map(({ key, value }) => ({ type: key, value: toOscValue(value) })),
  };
}

/** `, tooltip:'rings'` or `, style(color:white)` */
function isOfButton(reader: TokenReader): boolean {
  return reader.imageAt(1) === "tooltip" || (reader.peek(1) === "Identifier" && reader.peek(2) === "LParen");
}
