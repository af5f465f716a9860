import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../../parser/kinds/cueWords.ts";
import { namesOf } from "../../parser/kinds/parameter.ts";
import { isWordOf, unquoted } from "./misfits.ts";
import { strangeCue } from "./strangeCue.ts";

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
  if (end.startsWith("="))
    return `= can only stand between plain quotes, a colon follows a name: ${before}:${after}`;
  if (end.startsWith(";")) return `a comma stands between two parameters: ${before}, ${after}`;
  if (/\d$/.test(before) && UNIT.test(end)) return `numbers have no unit here: ${before}`;
  const isSecondWord = before !== start && /[\w.'"\]]$/.test(before);
  if (isSecondWord && /^\w+\s*:/.test(end)) return `a comma is missing: ${before}, ${end}`;
  return slipInValue(cue, start + end, isSecondWord);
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
  const digit = value === "true" ? 1 : value === "false" ? 0 : undefined;
  if (name && digit !== undefined) return `${digit} stands here for ${value}: ${name}:${digit}`;
  if (name) return hasBlank ? `several words stand in quotes: ${name}:"${value}"` : undefined;
  if (!type) return undefined;
  if (type === "cuePage" && /^["']/.test(value))
    return `the name of a page stands without quotes: ${unquoted(value)}`;
  const { parameters, needs = [] } = CUE_KINDS[type];
  const [first = "", ...others] = value.split(/\s+/);
  if (namesOf(parameters).includes(first))
    return others.length > 0 ? `a colon follows a name: ${first}:${others.join(" ")}` : undefined;
  // The one which knows the word, else the one without which nothing happens.
  const knowing = Object.keys(parameters).find((each) => isWordOf(value, parameters[each]!));
  const owner = knowing ?? needs.find((one) => Object.hasOwn(parameters, one) && one !== "values");
  return owner && `a name stands before each value: ${owner}:${hasBlank ? `"${value}"` : value}`;
}
