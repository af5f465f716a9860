import type { CueKind } from "../../parser/kinds/cueKind.ts";
import { CUE_KINDS, type CueType } from "../../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../../parser/kinds/cueWords.ts";
import { EVERY, SOUND } from "../../parser/kinds/families.ts";
import { namesOf, type TextMeaning } from "../../parser/kinds/parameter.ts";
import { isWordOf, unquoted } from "./misfits.ts";
import { strangeCue } from "./strangeCue.ts";
import { takenBy } from "./takenBy.ts";

/** What those mistype who have written few cues so far, and how it is written; undefined for all else. */
export function usualSlip(cue: string, at: number): string | undefined {
  if (at === 0 && cue) return strangeCue(cue);
  const [read, rest] = [cue.slice(0, at), cue.slice(at)];
  if (read.split("[").length > read.split("]").length)
    return rest.includes("]") ? slipInList(read, rest) : "a square bracket is not closed";
  if (rest.trim() === "") return "a parenthesis is not closed";
  const start = /[^(,]*$/.exec(read)?.[0].trimStart() ?? "";
  const end = /^(?:"[^"]*"|'[^']*'|[^(),])*/.exec(rest)?.[0].trimEnd() ?? "";
  const before = start.trimEnd();
  const after = end.slice(1).trimStart();
  const address = /^(\w+:)\/([^/]+)\/([^/]+)$/.exec(before);
  if (/^[<>=]/.test(end) && address)
    return `an address is written with a point here: ${address[1]}${address[2]}.${address[3]}${end}`;
  if (end.startsWith("=") && before.includes(":"))
    return `two signs compare with a number: ${before}==${after}`;
  if (end.startsWith("="))
    return `= can only stand between plain quotes, a colon follows a name: ${before}:${after}`;
  const unfilled = /^\$\{\d+\}/.exec(end)?.[0];
  if (unfilled) return `nothing says what ${unfilled} stands for. Write it after the cues, such as rnd(1, 4)`;
  if (end.startsWith(";")) return `a comma stands between two parameters: ${before}, ${after}`;
  if (/\d$/.test(before) && UNIT.test(end)) return `numbers have no unit here: ${before}`;
  const isSecondWord = before !== start && /[\w.'"\]]$/.test(before);
  if (isSecondWord && /^\w+\s*:/.test(end)) return `a comma is missing: ${before}, ${end}`;
  const isInCall = read.split("(").length - read.split(")").length > 1;
  return isInCall ? undefined : slipInValue(cue, start + end, isSecondWord);
}

function slipInList(read: string, rest: string): string | undefined {
  const value = `${/[^[,]*$/.exec(read)?.[0].trimStart()}${/^[^\],]*/.exec(rest)?.[0].trimEnd()}`;
  const words = value.split(/\s+/);
  if (words.length === 1) return undefined;
  const areNumbers = words.every((word) => Number.isFinite(Number(word)));
  return areNumbers ? `a comma is missing: ${words.join(", ")}` : `several words stand in quotes: "${value}"`;
}

const UNIT = /^(?:m?s|sec\w*|min\w*|k?hz|px|deg\w*|bpm|[x%°])$/i;

function slipInValue(cue: string, parameter: string, hasBlank: boolean): string | undefined {
  const type = TYPE_BY_WORD.get(/^(?:cue:)?(\w+)/.exec(cue)?.[1] ?? "");
  const [, name, value = ""] = /^(?:(\w+)\s*:)?\s*(.*)$/s.exec(parameter) ?? [];
  if (name) return slipAfterName(type, name, value, hasBlank);
  if (!type || !value) return undefined;
  if (type === "cuePage" && /^["']/.test(value))
    return `the name of a page stands without quotes: ${unquoted(value)}`;
  const pages = type === "cuePage" && /^page\(([^:()]+,[^:()]+)\)$/.exec(cue)?.[1];
  if (pages) return `several pages stand in a pattern: page(Pseq(${pages}))`;
  const { parameters } = CUE_KINDS[type];
  const [first = "", ...others] = value.split(/\s+/);
  if (namesOf(parameters).includes(first))
    return others.length > 0 ? `a colon follows a name: ${first}:${others.join(" ")}` : undefined;
  if (others.length > 0 && parameters["values"]?.forms?.includes("list"))
    return `several values stand in brackets: [${[first, ...others].join(", ")}]`;
  const owner = ownerOf(value, CUE_KINDS[type]);
  const needsQuotes = hasBlank || (owner === "label" && value === unquoted(value));
  return owner && `a name stands before each value: ${owner}:${needsQuotes ? `"${value}"` : value}`;
}

function slipAfterName(
  type: CueType | undefined,
  name: string,
  value: string,
  hasBlank: boolean,
): string | undefined {
  if (type === "cueNav") return `an @ stands before a mark: ${name}@${value}`;
  if (type === "cueButton" && name === "label" && value === unquoted(value))
    return `a label stands in quotes: label:"${value}"`;
  const digit = value === "true" ? "1" : value === "false" ? "0" : undefined;
  const parameter = type && CUE_KINDS[type].parameters[name];
  if (digit && parameter && !isWordOf(digit, parameter))
    return `“${value}” means nothing to “${name}”, which takes ${takenBy(parameter)}`;
  if (digit) return `${digit} stands here for ${value}: ${name}:${digit}`;
  return hasBlank ? `several words stand in quotes: ${name}:"${value}"` : undefined;
}

/** The parameter that somebody has probably meant who has written only its value. */
function ownerOf(value: string, { parameters, needs = [] }: CueKind): string | undefined {
  const isNumber = Number.isFinite(Number(value));
  const names = Object.keys(parameters);
  const knowing = isNumber ? undefined : names.find((each) => isWordOf(value, parameters[each]!));
  const needed = needs.find((one) => names.includes(one) && one !== "values");
  if (knowing ?? needed) return knowing ?? needed;
  const own = names.filter((each) => !(each in SHARED) && !parameters[each]!.isQuiet);
  if (isNumber) return own.find((each) => parameters[each]!.number);
  const [main = "uid"] = own;
  return NAMING.has(parameters[main]?.text) ? main : undefined;
}

/** Parameters that many kinds of cue take, and that say nothing of this one. */
const SHARED = { ...EVERY, ...SOUND };
const NAMING: ReadonlySet<TextMeaning | undefined> = new Set(["shape", "name", "any"]);
