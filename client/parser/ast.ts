import type { CueType, WrittenNameOf } from "./kinds/cueKinds.ts";

/**
 * The tree of one cue: what the cue language gives to the rest of the system.
 *
 * `type` names the kind of cue. Trees are shared between every element that carries the same text, so they
 * are read-only: copy one to change it.
 */
export type CueAst = ArgsCue | OwnTree;

/** Trees with fields of their own. */
type OwnTree =
  | CueUi
  | CueOsc
  | CueNav
  | CuePage
  | CueVideo
  | CueNotation
  | CueSpeed
  | CueButton
  | CueAudio
  | CueAudioPool
  | CueAudioImpulse
  | CueAudioStop
  | CuePause
  | CuePin
  | CueStop;

/** The tree of one kind: `CueOf<"cueText">`. */
export type CueOf<Type extends CueType> = Extract<CueAst, { readonly type: Type }>;

/** Kinds that are nothing but their parameters, in the order written. */
export type ArgsCue = { [Type in ArgsCueType]: ArgsTree<Type> }[ArgsCueType];

export type ArgsCueType = Exclude<CueType, OwnTree["type"]>;

interface ArgsTree<Type extends CueType> {
  readonly type: Type;
  readonly args: ArgsOf<Type>;
}

/**
 * One parameter: `type` is its key. A key written twice gives two of them. A value written first and without
 * a key, as in `rotate(90)`, has the key "values".
 */
export interface CueArg<Value = CueValue, Name extends string = string> {
  readonly type: Name;
  readonly value: Value;
}

/** Parameters by key; a key written twice keeps its last value. */
export type CueParams = Readonly<Record<string, CueValue>>;

/** Those of one kind of cue: its record knows their names. */
export type ParamsOf<Type extends CueType> = { readonly [Name in WrittenNameOf<Type>]?: CueValue };

export type FileSoundType = "cueAudio" | "cueAudioPool" | "cueAudioImpulse";

export type ArgsOf<Type extends CueType> = readonly CueArg<CueValue, WrittenNameOf<Type>>[];

export interface CueUi extends ArgsTree<"cueUi"> {
  /** The cue written after `trigger:`. A selector written first is the argument "selector". */
  readonly triggerAst?: CueAst;
}

export interface CueOsc {
  readonly type: "cueOsc";
  readonly args: readonly CueArg<OscValue>[];
}

export interface CueNav {
  readonly type: "cueNav";
  readonly action: string;
  readonly target: string | null;
  /** The `uid` parameter, else "action@target", else the action. */
  readonly uid: string;
  /** Every value as its text: `gap:0.5` is "0.5". */
  readonly params: Readonly<Record<string, string>>;
}

export interface CuePage {
  readonly type: "cuePage";
  readonly pattern: PagePattern | null;
  readonly onCompletion: AfterAction | null;
}

export interface CueVideo {
  readonly type: "cueVideo";
  readonly params: ParamsOf<"cueVideo">;
}

export interface CueNotation {
  readonly type: "cueNotation";
  readonly params: ParamsOf<"cueNotation">;
}

export interface CueSpeed {
  readonly type: "cueSpeed";
  readonly value: number | null;
  readonly add: number | null;
  /** Seconds, or "edge" for a ramp that lasts as long as the playhead is inside the element. */
  readonly dur: number | "edge" | null;
  readonly ease: string | null;
  readonly uid: WrittenValue;
  readonly loop: number | null;
  readonly revtrig: number | null;
}

export interface CueButton {
  readonly type: "cueButton";
  readonly label: string;
  /** Always has a `uid`: null when its tree keeps none beside its type. */
  readonly triggerAst: CueAst & { readonly uid: CueValue | undefined };
  /** The button's own parameters; those of its style block stand in `opt.style`. */
  readonly opt: CueParams;
}

export interface CueAudio {
  readonly type: "cueAudio";
  readonly src?: CueValue;
  readonly amp: CueValue;
  readonly loop: CueValue;
  readonly fadeIn: CueValue;
  readonly fadeOut: CueValue;
  readonly toggle: CueValue;
  /** The `uid` parameter, else `src`. */
  readonly uid?: CueValue;
  readonly params: ParamsOf<"cueAudio">;
}

interface AudioFolder {
  readonly path?: CueValue;
  readonly glob?: CueValue;
  readonly format: CueValue;
  readonly mode: CueValue;
  readonly uid?: CueValue;
  readonly group?: CueValue;
  readonly params: ParamsOf<"cueAudioPool" | "cueAudioImpulse">;
}

export interface CueAudioPool extends AudioFolder {
  readonly type: "cueAudioPool";
}

export interface CueAudioImpulse extends AudioFolder {
  readonly type: "cueAudioImpulse";
  readonly rate: CueValue;
  readonly jitter: CueValue;
  readonly lifetime: CueValue;
}

export interface CuePause {
  readonly type: "cuePause";
  /** Seconds. */
  readonly dur: number | null;
  readonly count: boolean;
  /** Cue text to fire when the pause ends, or the id of an element that carries one. */
  readonly next: string | null;
}

export interface CuePin {
  readonly type: "cuePin";
  readonly dur: number | null;
  readonly glide?: number;
  readonly margin?: number;
  readonly viewport?: string;
  readonly size?: string;
  readonly opacity?: string;
  readonly edge?: string;
  readonly uid?: string | null;
  readonly release?: string;
  readonly engage?: string;
  readonly until?: string;
}

/** Its parameters stand beside its type. */
export interface CueStop {
  readonly type: "cueStop";
  readonly [parameter: string]: WrittenValue;
}

/** Project scripts build it: the voices of one file end, or those of all files. */
export interface CueAudioStop {
  readonly type: "cueAudioStop";
  /** As a cue reads, with the file in brackets. */
  readonly raw?: string;
  readonly filename?: string;
  readonly file?: string;
  readonly params?: CueParams;
}

/** A value written as a single word, number or quoted text. */
export type WrittenValue = number | string | boolean | null;

/**
 * A parameter's value. Random calls and patterns are kept as written and drawn when the cue uses them; null
 * stands for something that has no value in its place.
 */
export type CueValue =
  | WrittenValue
  | readonly CueValue[]
  | CueRecord
  | FuncCallValue
  | PatternValue
  | SynthConfigValue
  | PageStep
  | LinkValue
  | CueCondition;

/** `{attack:0.1, release:2}` */
export interface CueRecord {
  readonly [key: string]: CueValue;
}

/** `rand(0.5, 2)` */
export interface FuncCallValue {
  readonly type: "funcCall";
  readonly name: string;
  readonly args: readonly CueValue[];
}

export type PatternName = "Pseq" | "Prand" | "Pxrand" | "Pshuf" | "Pscale" | "Pevery" | "Pchoose";

/** `Pseq(~C4, ~E4, 2)`; a list among the values is a chord. */
export interface PatternValue {
  readonly type: "pattern";
  readonly name: PatternName;
  readonly values: readonly CueValue[];
  /** Infinity when none is written. */
  readonly repeats: number;
}

/** `synth(wave:sine)` as a step of a pattern. */
export interface SynthConfigValue {
  readonly type: "synthConfig";
  readonly args: ParamsOf<"cueSynth">;
}

/** `intro:4` as a step of a pattern; `dur` is in seconds. */
export interface PageStep {
  readonly page: string;
  readonly dur: number;
}

/** A parameter that follows a live value. */
export type LinkValue = SignalRef | OscRef | Combination;

interface LinkMapping {
  /** The low and the high end of what comes out. */
  readonly range?: readonly [number, number];
  /** The low and the high end of what is read. */
  readonly inRange?: readonly [number, number];
  readonly curve?: LinkCurve;
  /** The value until the source has one. */
  readonly default?: number;
}

export type LinkCurve = "lin" | "exp2" | "exp3" | "exp4" | "log" | "sqrt";

/** `follow(fader1.t, 90, 2000)`: a channel of the signal bus. */
export interface SignalRef extends LinkMapping {
  readonly type: "signalRef";
  readonly source: string;
  readonly channel: string;
}

/** `follow(/pedal/1, 0, 1)`: what arrives at an OSC address. */
export interface OscRef extends LinkMapping {
  readonly type: "oscRef";
  /** With its leading slash. */
  readonly address: string;
}

/** `mul(follow(a.t), 0.5)` */
export interface Combination {
  readonly type: "combine";
  readonly op: "mul" | "add";
  readonly terms: readonly (number | LinkValue)[];
}

export type Comparison = ">" | "<" | ">=" | "<=" | "==" | "!=";

/** `fader1.t>0.7` after `if:`. Without a comparison the signal must be above 0. */
export interface CueCondition {
  /** Source and channel, joined by a dot. */
  readonly signal: string;
  readonly op: Comparison | null;
  readonly threshold: number;
}

/** A value of an `osc(...)` cue, whose calls are read in the terms of a message. */
export type OscValue = WrittenValue | OscFuncValue;

export type OscFuncValue =
  | { readonly type: "deg"; readonly degree: OscNumber; readonly octave: OscNumber }
  | { readonly type: "hz" | "midi"; readonly value: OscNumber }
  | OscRandom
  | { readonly type: "func"; readonly name: string; readonly args: readonly (number | null)[] };

export type OscRandom = {
  readonly type: "rand" | "irand" | "birand";
  readonly min: number;
  readonly max: number;
};

/** Drawn anew for each message, unless it is written. */
export type OscNumber = number | OscRandom;

/** The pages that a page cue runs through. */
export type PagePattern = PageLiteral | PageSequence;

export interface PageLiteral {
  readonly type: "Literal";
  readonly value: string | number | PageStep | null;
}

export interface PageSequence {
  readonly type: PatternName;
  readonly list: readonly PagePattern[];
  readonly repeats: number | "inf";
}

/** `after:nav(scroll@B)`: what a page cue does once its pages are over. */
export interface AfterAction {
  readonly control: string;
  readonly arg: string;
  readonly target: string | null;
}
