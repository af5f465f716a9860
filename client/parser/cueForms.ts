/** Every kind of cue: the word that opens it, and what reads the rest into its tree. */
import type { ArgsCueType, CueArg, CueAst, CueButton, CueOsc, CueParams, CueUi } from "./ast.ts";
import type { TokenKind } from "./lexer.ts";
import { readAudio, readAudioImpulse, readAudioPool, readNotation, readVideo } from "./mediaCues.ts";
import { readPage } from "./pageCue.ts";
import { maybeConvertLink } from "./signalReferences.ts";
import type { TokenReader } from "./tokenReader.ts";
import { readNav, readPause, readPin, readSpeed, readStop } from "./transportCues.ts";
import { toArgs, toOscValue, toRecord, toValue } from "./values.ts";
import {
  ANIMATION,
  FADE,
  isParameterNext,
  type Parameter,
  readItem,
  readParameter,
  readParameterList,
  readParameters,
  readStrictParameterList,
  SCALE,
} from "./written.ts";

type ReadCue = (reader: TokenReader) => CueAst;

const KEYWORD_CUES: { readonly [Kind in TokenKind]?: ReadCue } = {
  Text: withParameters("cueText"),
  Fade: readFade,
  Nav: readNav,
  Page: readPage,
  Adc: withStrictParameters("cueAdc"),
  Random: withStrictParameters("cueRandom"),
  Use: withStrictParameters("cueUse"),
  Stopwatch: withStrictParameters("cueStopwatch"),
  Video: readVideo,
  Pause: readPause,
  Pin: readPin,
  Ui: readUi,
  Ext: withParameters("cueExt"),
  Draw: withParameters("cueDraw"),
  Zoom: withParameters("cueZoom"),
  Stop: readStop,
  Button: readButton,
  Audio: readAudio,
  AudioPool: readAudioPool,
  AudioImpulse: readAudioImpulse,
  Synth: withParameters("cueSynth"),
  Rotate: withValueFirst("cueRotate"),
  Trans: withValueFirst("cueTrans"),
  Scale: withValueFirst("cueScale", SCALE),
  ScaleXY: withValueFirst("cueScale", SCALE),
  O2P: withValueFirst("cueO2P"),
  Color: withValueFirst("cueColor"),
  Osc: readOsc,
  Midi: withParameters("cueMidi"),
  OscCtrl: withParameters("oscCtrl"),
  OscCtrlNode: withParameters("oscCtrlNode"),
  ControlXY: withParameters("cueControlXY"),
  Notation: readNotation,
};

/** Cues whose names are ordinary words everywhere else. */
const NAMED_CUES: ReadonlyMap<string, ReadCue> = new Map<string, ReadCue>([
  ["image", withParameters("cueImage")],
  ["metro", withParameters("cueMetronome")],
  ["metronome", withParameters("cueMetronome")],
  ["oscOut", withParameters("cueOscOut")],
  ["display", withParameters("cueDisplay")],
  ["speed", readSpeed],
]);

export function readCue(reader: TokenReader): CueAst {
  if (reader.takeIf("Cue")) reader.expect("Colon", '":"');
  const kind = reader.peek();
  const read = kind === "Identifier" ? NAMED_CUES.get(reader.image) : kind && KEYWORD_CUES[kind];
  if (!read) return reader.fail("a cue");
  reader.take();
  return read(reader);
}

function withParameters(type: ArgsCueType): ReadCue {
  return (reader) => ({ type, args: toArgs(readParameterList(reader)) });
}

function withStrictParameters(type: ArgsCueType): ReadCue {
  return (reader) => ({ type, args: toArgs(readStrictParameterList(reader)) });
}

/** `rotate(90, dur:2)` or `rotate(dur:2)`; the comma after the first value may be left out. */
function withValueFirst(type: ArgsCueType, rules = ANIMATION): ReadCue {
  return (reader) => {
    reader.open("LParen");
    const args: CueArg[] = [];
    if (!isParameterNext(reader, 0, rules)) {
      args.push({ type: "values", value: toValue(readItem(reader)) });
      reader.takeIf("Comma");
    }
    if (reader.peek() !== "RParen") args.push(...toArgs(readParameters(reader, rules)));
    reader.close("RParen");
    return { type, args };
  };
}

function readFade(reader: TokenReader): CueAst {
  const parameters = readStrictParameterList(reader, FADE);
  return {
    type: "cueFade",
    args: parameters.map(({ key, value }) => ({ type: key, value: maybeConvertLink(toValue(value)) })),
  };
}

/** `ui('#panel', opacity:0.5, trigger:audio(src:a.wav))` */
function readUi(reader: TokenReader): CueUi {
  reader.open("LParen");
  const selector = reader.takeIf("StringLiteral");
  reader.takeIf("Comma");
  const parameters = reader.peek() === "RParen" ? [] : reader.separated(readUiParameter);
  reader.close("RParen");
  const args = toArgs(parameters.filter((parameter) => "value" in parameter));
  if (selector) args.unshift({ type: "selector", value: toValue(selector) });
  const triggerAst = parameters.findLast((parameter) => "trigger" in parameter)?.trigger;
  return triggerAst ? { type: "cueUi", args, triggerAst } : { type: "cueUi", args };
}

function readUiParameter(reader: TokenReader): Parameter | { trigger: CueAst } {
  const start = reader.peek(2);
  const isCue = start === "Cue" || start === "Identifier" || (start && start in KEYWORD_CUES);
  if (reader.image !== "trigger" || reader.peek(1) !== "Colon" || !isCue) return readParameter(reader);
  reader.take();
  reader.take();
  return { trigger: readCue(reader) };
}

/** `button(label:"Go", trigger:nav(page3), tooltip:'open it', style(color:red))` */
function readButton(reader: TokenReader): CueButton {
  reader.open("LParen");
  let label = "";
  if (reader.peek() === "Identifier" && reader.peek(1) === "Colon" && reader.peek(2) === "StringLiteral") {
    label = String(toValue(readParameter(reader).value));
    reader.expect("Comma", '","');
  }
  reader.expect("Identifier", '"trigger"');
  reader.expect("Colon", '":"');
  const trigger = readCue(reader);
  const parameters: Parameter[] = [];
  while (reader.peek() === "Comma" && isParameterNext(reader, 1)) {
    reader.take();
    parameters.push(readParameter(reader));
  }
  const style = reader.takeIf("Comma") && readStyle(reader);
  reader.close("RParen");
  return {
    type: "cueButton",
    label,
    triggerAst: { uid: null, ...trigger },
    opt: { ...toRecord(parameters, toValue), ...(style && { style }) },
  };
}

function readStyle(reader: TokenReader): CueParams {
  reader.expect("Identifier", "a parameter or a style");
  reader.open("LParen");
  const parameters = readParameters(reader);
  reader.close("RParen");
  return toRecord(parameters, toValue);
}

/** `osc(addr:/voice, pitch:midi(60))`; parameters may also follow the parentheses. */
function readOsc(reader: TokenReader): CueOsc {
  const parameters = readParameterList(reader);
  if (reader.takeIf("Comma")) parameters.push(...readParameters(reader));
  return {
    type: "cueOsc",
    args: parameters.map(({ key, value }) => ({ type: key, value: toOscValue(value) })),
  };
}
