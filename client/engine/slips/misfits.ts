import { parseMidiSpec } from "../../../common/midiEvent.ts";
import { EASES } from "../../control/easeCurves.ts";
import { isEase } from "../../control/easing.ts";
import type { Parameter, TextMeaning } from "../../parser/kinds/parameter.ts";
import { parsePitch } from "../../parser/pitch.ts";
import type { Written, WrittenStep } from "../../parser/writtenValue.ts";
import { isOneSlipFrom, likelyMeant } from "./likelyMeant.ts";

/** A value that means nothing to its parameter. */
export interface Misfit {
  /** As written; left out where all of it does not fit, such as a list. */
  readonly image?: string;
  readonly at: number;
  readonly meant?: string | undefined;
}

/** Live values and whatever is drawn anew. Where a parameter cannot follow signals, the connections say so. */
const LIVE_CALLS: ReadonlySet<string> = new Set(["follow", "link", "map", "mul", "add"]);
const RANDOM_CALLS: ReadonlySet<string> = new Set(["rand", "irand", "birand", "hrand", "rnd", "irnd"]);

const SEVERAL: ReadonlySet<Written["kind"]> = new Set(["list", "pattern", "record"]);

/** `at` is the place of a value that has none of its own. */
export function misfitsIn(value: Written | WrittenStep, parameter: Parameter, at: number): Misfit[] {
  const { text, calls = [], forms = [] } = parameter;
  if (text === "any" || text === "cue") return [];
  const inside = (items: readonly (Written | WrittenStep)[]) =>
    items.flatMap((item) => misfitsIn(item, parameter, at));
  const ifTaken = (isTaken: boolean) => (isTaken ? [] : [{ at }]);
  switch (value.kind) {
    case "list":
      // A list within a list is a point.
      return forms.includes("list")
        ? inside(value.items.filter(({ kind }) => kind !== "list"))
        : ifTaken(false);
    case "pattern":
      return forms.includes("pattern") ? inside(withoutRounds(value.steps)) : ifTaken(false);
    case "chord":
      return inside(value.steps);
    case "group":
      return inside([value.step]);
    case "call":
      return ifTaken(
        LIVE_CALLS.has(value.name) ||
          (RANDOM_CALLS.has(value.name) && forms.includes("random")) ||
          (calls.includes(value.name) && value.args.every(({ kind }) => !SEVERAL.has(kind))) ||
          (text === "ease" && isEase(value.name)) ||
          text === "colour" ||
          text === "pitch",
      );
    case "record":
    case "size":
      return ifTaken(false);
    case "synthStep":
    case "pageStep":
      return [];
    default: {
      const image = unquoted(value.image);
      return isTaken(image, parameter) ? [] : [{ image, at: value.start, meant: meantBy(image, parameter) }];
    }
  }
}

/** The last number of a pattern says how often it is played. */
function withoutRounds(steps: readonly WrittenStep[]): readonly WrittenStep[] {
  const last = steps.at(-1);
  const isCount = last?.kind === "NumberLiteral" || (last?.kind === "Identifier" && last.image === "inf");
  return isCount && steps.length > 1 ? steps.slice(0, -1) : steps;
}

function isTaken(written: string, parameter: Parameter): boolean {
  const { number, text } = parameter;
  if (isWordOf(written, parameter)) return true;
  if (number && written.trim() !== "" && Number.isFinite(Number(written))) return true;
  return text !== undefined && (TEXTS[text]?.(written) ?? true);
}

/** Whether it means something by itself, and names nothing. */
export function isWordOf(
  written: string,
  { words = [], otherWords = [], anyCase, calls = [] }: Parameter,
): boolean {
  const called = /^(\w+)\(.*\)$/.exec(written)?.[1];
  if (called !== undefined && calls.includes(called)) return true;
  const plain = (word: string) => (anyCase ? word.toLowerCase() : word);
  return [...words, ...otherWords].some((word) => plain(word) === plain(written));
}

export const unquoted = (image: string) => image.replace(/^(["'])(.*)\1$/s, "$2").trim();

/** What of a text can be judged without the drawing and the project's files. */
const TEXTS: Readonly<Partial<Record<TextMeaning, (written: string) => boolean>>> = {
  ease: isEase,
  colour: isColour,
  midi: (written) => parseMidiSpec(written) !== null,
  signal: (written) => /^\/|\w\.\w/.test(written),
  pitch: (written) => written.split(/\s+/).every((one) => parsePitch(one) || /^~?r(?:est)?$/i.test(one)),
  // Any other word is the name of an object. Shorter ones than these are too near to such names.
  starter: (written) => !["playhead", "manual"].some((one) => one !== written && isOneSlipFrom(written, one)),
};

/** `#client` is the colour of each performer. */
const BESIDE_COLOURS = /^(?:none|#client|(?:rgb|hsl|url|var)a?\(.*\))$/i;

function isColour(written: string): boolean {
  if (BESIDE_COLOURS.test(written.trim()) || typeof CSS === "undefined") return true;
  return CSS.supports("color", written);
}

/** `easeOut` is another way to write `out`. */
const CURVES = EASES.flatMap((name) => [name, `ease${name.charAt(0).toUpperCase()}${name.slice(1)}`]);

/** Those that a slip of the hand may have been. */
const USUAL_COLOURS = [
  "red",
  "orange",
  "yellow",
  "green",
  "cyan",
  "blue",
  "purple",
  "pink",
  "gold",
  "white",
  "black",
];

function meantBy(written: string, { words = [], calls = [], text }: Parameter): string | undefined {
  const known = [...words, ...calls.map((call) => `${call}(…)`)];
  const texts = text === "ease" ? CURVES : text === "colour" ? USUAL_COLOURS : [];
  return (
    likelyMeant(written, [...known, ...texts]) ??
    // "fadein" is "in" to a fade.
    known
      .filter((one) => written.toLowerCase().endsWith(one))
      .sort((one, other) => other.length - one.length)[0]
  );
}
