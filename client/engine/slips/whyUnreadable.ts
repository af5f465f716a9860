import { splitParameters } from "../../parser/cueParameters.ts";
import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../../parser/kinds/cueWords.ts";
import type { CueParseError } from "../../parser/tokenReader.ts";
import { cueAround } from "./cueAround.ts";
import type { Slip } from "./slip.ts";
import { usualSlip } from "./usualSlip.ts";

/** Why a text is no cue, and what to write instead where brackets lack or a comma stands for a point. */
export function whyUnreadable({ text: whole, at: place, explanation }: CueParseError): Slip {
  const { text, at: start } = cueAround(whole, place);
  const slip = slipAt(text, place - start);
  return slip ? { ...slip, at: start + slip.at } : { text: explanation, at: place };
}

function slipAt(text: string, at: number): Slip | undefined {
  const slip = usualSlip(text, at);
  const usual = slip === undefined ? undefined : { text: slip, at };
  const parameters = splitParameters(text.slice(text.indexOf("(") + 1, text.lastIndexOf(")")));
  // A word is taken for a name, until no colon follows.
  const isHere = (one: string) => text.startsWith(one, at) || text.slice(0, at).trimEnd().endsWith(one);
  const second = parameters.findIndex((one, i) => i > 0 && !NAMED.test(one) && isHere(one));
  const [, name = "values", first = "["] =
    /^(?:(\w+)\s*:)?\s*(.*)$/s.exec(parameters[second - 1] ?? "[") ?? [];
  if (first.startsWith("[")) return usual;

  const next = parameters.findIndex((one, i) => i > second && NAMED.test(one));
  const values = [first, ...parameters.slice(second, next < 0 ? undefined : next)];
  const decimal = /^[+-]?\d+,\d+$/.test(`${first},${values[1]}`) && `${first}.${values[1]}`;
  const inBrackets = takesList(text, name) && `several values stand in brackets: [${values.join(", ")}]`;
  const advice = [inBrackets, decimal && values.length === 2 && `decimals have a point: ${decimal}`].filter(
    Boolean,
  );
  return advice.length > 0 ? { text: advice.join("; "), at: at - 1 } : usual;
}

const NAMED = /^\w+\s*:/;

function takesList(cue: string, name: string): boolean {
  const type = TYPE_BY_WORD.get(/^(?:cue:)?(\w+)/.exec(cue)?.[1] ?? "");
  return (type && CUE_KINDS[type].parameters[name]?.forms?.includes("list")) === true;
}
