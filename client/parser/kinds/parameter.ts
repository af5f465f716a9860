/** What a parameter of a cue takes. A value is right when it fits one of the fields. */
export interface Parameter {
  /** Words that mean something in it. */
  readonly words?: readonly string[];
  /** Other spellings of these words, and what older scores write. They work, and nobody needs to learn them. */
  readonly otherWords?: readonly string[];
  /** Its words may be written in any letter case. */
  readonly anyCase?: true;
  /** Words that take numbers, as in `fadein(2)`. */
  readonly calls?: readonly string[];
  readonly number?: NumberRange;
  readonly text?: TextMeaning;
  /** `{freq:800, q:1}`, or what each note of a pattern has: `Pseq(synth(freq:440), synth(freq:220))`. */
  readonly fields?: Parameters;
  /** What it takes in place of a single value. */
  readonly forms?: readonly ValueForm[];
  /** Its list may hold points as well: `[[400, 200]]`. */
  readonly hasPoints?: true;
  /** It also finds a shape by the uid of a cue there. */
  readonly byUid?: true;

  /** Without this other one beside it, it does nothing. */
  readonly needs?: string;
  /** Other names under which it is read. */
  readonly otherNames?: readonly string[];
  /** No help page speaks of it: older scores have it, editors write it, or few have a use for it. */
  readonly isQuiet?: true;
}

/** By the name that help pages use. */
export type Parameters = Readonly<Record<string, Parameter>>;

/** What lies beyond an end counts as that end, or as nothing written: the cue that reads it sees to that. */
export interface NumberRange {
  /** "units" are those of the drawing, "px" those of the screen. */
  readonly unit?: "s" | "ms" | "degrees" | "Hz" | "units" | "px" | "px/s" | "%";
  readonly from?: number;
  readonly to?: number;
}

/** `[1, 2]`, `'1, 2'`, `Pseq(1, 2)`, `rand(1, 2)` */
export type ValueForm = "list" | "quoted list" | "pattern" | "random";

export type TextMeaning =
  /** Another element of the drawing. A press on the score can choose it. */
  | "shape"
  /** A line of the drawing to go along. */
  | "line"
  /** What another cue or element is called, or is to be called by this. */
  | "name"
  /** An object that passes by, or a signal that is compared with a number. */
  | "starter"
  | "condition"
  /** A cue in quotes, or the id of an element that carries one. */
  | "cue"
  /** A curve of movement: `inOutSine`, `easeInOutSine`, `in(1.05)`. */
  | "ease"
  | "colour"
  /** Whatever CSS can lay behind something: a colour, or `linear-gradient(…)`. */
  | "background"
  /** `640x360` */
  | "size"
  /** An OSC address. */
  | "address"
  /** `note60`, `cc64@1` */
  | "midi"
  /** Of the project's folders `audio`, `images` and `video`. */
  | "sound file"
  | "picture file"
  | "film file"
  | "sound folder"
  | "picture folder"
  /** `~A4`, `'D4 F#4'` */
  | "pitch"
  /** `'10%'` of how long it sounds. */
  | "percentage"
  /** Whatever stands there is taken as it is. */
  | "any";

/** All names under which these parameters are read. */
export function namesOf(parameters: Parameters): string[] {
  return Object.entries(parameters).flatMap(([name, { otherNames = [] }]) => [name, ...otherNames]);
}

/** The name that help pages use for what somebody may have written under another one. */
export function nameIn(parameters: Parameters, written: string): string | undefined {
  if (Object.hasOwn(parameters, written)) return written;
  return Object.keys(parameters).find((name) => parameters[name]?.otherNames?.includes(written));
}

/** Marks parameters of which the help does not speak. */
export function quiet<const Known extends Parameters>(parameters: Known): Known {
  return withEach(parameters, { isQuiet: true });
}

/** Marks parameters that do nothing without a further one. */
export function beside<const Known extends Parameters>(needs: string, parameters: Known): Known {
  return withEach(parameters, { needs });
}

function withEach<Known extends Parameters>(parameters: Known, trait: Partial<Parameter>): Known {
  const entries = Object.entries(parameters).map(([name, each]) => [name, { ...each, ...trait }]);
  return Object.fromEntries(entries) as Known;
}
