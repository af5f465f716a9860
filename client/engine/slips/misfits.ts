import { parseMidiSpec } from "../../../common/midiEvent.ts";
import { EASES } from "../../control/easeCurves.ts";
import { isEase } from "../../control/easing.ts";
import type { Parameter, TextMeaning } from "../../parser/kinds/parameter.ts";
import { parsePitch } from "../../parser/pitch.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { LINK_CALLS, parseCondition } from "../../parser/signalReferences.ts";
import { KNOWN_TRIGS } from "../../parser/trigModes.ts";
import { toValue } from "../../parser/values.ts";
import type { Written, WrittenStep } from "../../parser/writtenValue.ts";
import { isOneSlipFrom, likelyMeant } from "./likelyMeant.ts";

/** A value that means nothing to its parameter. */
export interface Misfit {
  /** The part that does not fit, as written; left out where none of it does, such as a list. */
  readonly image?: string;
  readonly at: number;
  readonly meant?: string | undefined;
}

const SEVERAL: ReadonlySet<Written["kind"]> = new Set(["list", "pattern", "record"]);

/** `at` is the place of a value that has none of its own. */
export function misfitsIn(value: Written | WrittenStep, parameter: Parameter, at: number): Misfit[] {
  const { text, forms = [] } = parameter;
  if (text === "any" || text === "cue") return [];
  const inside = (items: readonly (Written | WrittenStep)[]) =>
    items.flatMap((item) => misfitsIn(item, parameter, at));
  const ifTaken = (isTaken: boolean) => (isTaken ? [] : [{ at }]);
  switch (value.kind) {
    case "list":
      // Among the items, a list is a point.
      return forms.includes("list")
        ? inside(value.items.filter(({ kind }) => kind !== "list"))
        : ifTaken(false);
    case "pattern":
      return forms.includes("pattern") ? inside(withoutRounds(value.steps)) : ifTaken(false);
    case "chord":
      return inside(value.steps);
    case "group":
      return inside([value.step]);
    case "call": {
      if (forms.includes("random") && evalMaybeRandom(toValue(value)) !== null) return [];
      if (text === "ease" && isEase(value.name)) return [];
      const strange = isWordOf(`${value.name}(…)`, parameter) ? value.args.filter(isForWhole) : [value];
      return strange.map((one) => ({ ...("name" in one && { image: `${one.name}(…)` }), at }));
    }
    case "record":
      return ifTaken(false);
    case "size":
      return ifTaken(text === "size");
    case "synthStep":
    case "pageStep":
      return [];
    default: {
      const image = unquoted(value.image);
      if (isTaken(image, parameter)) return [];
      const items = forms.includes("quoted list") ? image.replace(/[[\]]/g, "").split(",") : [image];
      return items
        .map((item) => item.trim())
        .filter((item) => !isTaken(item, parameter))
        .map((item) => ({ image: item, at: value.start, meant: meantBy(item, parameter) }));
    }
  }
}

/** Lists, patterns and signals are for a whole parameter, and not for a number within a call. */
function isForWhole(value: Written): boolean {
  return SEVERAL.has(value.kind) || (value.kind === "call" && LINK_CALLS.has(value.name));
}

/** Leaves out the last number of a pattern, which says how often it is played. */
function withoutRounds(steps: readonly WrittenStep[]): readonly WrittenStep[] {
  const last = steps.at(-1);
  const isCount = last?.kind === "NumberLiteral" || (last?.kind === "Identifier" && last.image === "inf");
  return isCount && steps.length > 1 ? steps.slice(0, -1) : steps;
}

function isTaken(written: string, parameter: Parameter): boolean {
  const { number, text, forms = [] } = parameter;
  if (isWordOf(written, parameter)) return true;
  if (number && isNumber(number.unit === "%" ? written.replace("%", "") : written)) return true;
  // Older scores have such calls in quotes.
  if (forms.includes("random") && typeof evalMaybeRandom(written) === "number") return true;
  return text !== undefined && (TEXTS[text]?.(written) ?? true);
}

const isNumber = (written: string) => written.trim() !== "" && Number.isFinite(Number(written));

/** Whether the text is one of the parameter's own words or calls, and no name. */
export function isWordOf(
  written: string,
  { words = [], otherWords = [], anyCase, calls = [] }: Parameter,
): boolean {
  const called = /^(\w+)\(.*\)$/.exec(written)?.[1];
  const plain = (word: string) => (anyCase ? word.toLowerCase() : word);
  const isIn = (known: readonly string[], one: string) => known.some((word) => plain(word) === plain(one));
  return isIn([...words, ...otherWords], written) || (called !== undefined && isIn(calls, called));
}

export const unquoted = (image: string) => image.replace(/^(["'])(.*)\1$/s, "$2").trim();

/** Tests for texts that can be judged without the drawing and the project's files. */
const TEXTS: Readonly<Partial<Record<TextMeaning, (written: string) => boolean>>> = {
  percentage: (written) => /^[\d.]+%$/.test(written),
  ease: isEase,
  colour: isColour,
  background: (written) => isColour(written) || CSS.supports("background", written),
  size: (written) => /^[\d.]+x[\d.]+$/i.test(written),
  midi: (written) => parseMidiSpec(written) !== null,
  pitch: (written) => written.split(/\s+/).every((one) => parsePitch(one) || /^~?r(?:est)?$/i.test(one)),
  starter: isSourceOfStart,
  condition: (written) => parseCondition(written) !== null,
};

/** Whether an object or a signal starts the cue: any word that is no kind of start, nor a slip of the hand from one. */
function isSourceOfStart(written: string): boolean {
  // No shape has such a name, so it must be a signal.
  if (/[<>=]/.test(written)) return parseCondition(written) !== null;
  const word = written.toLowerCase();
  return !KNOWN_TRIGS.has(word) && !["playhead", "manual"].some((one) => isOneSlipFrom(word, one));
}

/** Whatever paints a shape, `none` among it. */
function isColour(written: string): boolean {
  return typeof CSS === "undefined" || CSS.supports("fill", written);
}

/** Names of curves: `easeOut` is another spelling of `out`. */
const CURVES = EASES.flatMap((name) => [name, `ease${name.charAt(0).toUpperCase()}${name.slice(1)}`]);

/** Colours that a misspelt word may have meant. */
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
  // Whoever writes 100 means neither 1 nor 0.
  if (Number.isFinite(Number(written))) return undefined;
  const known = [...words, ...calls.map((call) => `${call}(…)`)];
  const texts = text === "ease" ? CURVES : text === "colour" ? USUAL_COLOURS : [];
  return (
    likelyMeant(written, [...known, ...texts]) ??
    // In a fade, "fadein" means "in".
    known
      .filter((one) => written.toLowerCase().endsWith(one))
      .sort((one, other) => other.length - one.length)[0]
  );
}
