import { isSignal, LINK_CURVES } from "../../parser/signalReferences.ts";
import type { Written, WrittenCall } from "../../parser/writtenValue.ts";
import { unquoted } from "./misfits.ts";
import type { Slip } from "./slip.ts";
import { anyOf } from "./takenBy.ts";

/** Why nothing is followed by `follow(fader1)`, or not as its composer thinks. `at` is the place of the parameter. */
export function slipsInLink({ name, args }: WrittenCall, at: number): Slip[] {
  if (name === "add" || name === "mul") return args.flatMap((term) => slipsInTerm(term, name, at));
  const [source, ...mapping] = args;
  if (!source) return [{ text: `${name}(…) names no signal, such as fader1.t`, at }];
  const written = "image" in source ? unquoted(source.image) : "";
  const place = "start" in source ? source.start : at;
  if (!isSignal(written)) {
    const example = /^\w[\w-]*$/.test(written) ? `${written}.t` : "fader1.t";
    return [
      {
        text: `“${written}” names no signal. Say what of it is followed: ${example}`,
        at: place,
      },
    ];
  }
  return mapping.flatMap((value) => {
    if (!("start" in value) || value.kind === "NumberLiteral") return [];
    const word = unquoted(value.image);
    const isCurve = LINK_CURVES.some((curve) => curve === word);
    const text = `“${word}” means nothing to ${name}, which takes numbers and ${anyOf(LINK_CURVES)}.`;
    return isCurve ? [] : [{ text, at: value.start }];
  });
}

function slipsInTerm(term: Written, name: string, at: number): Slip[] {
  if (term.kind === "call") return slipsInLink(term, at);
  if (term.kind === "NumberLiteral") return [];
  const written = "image" in term ? `“${unquoted(term.image)}” means` : "This means";
  return [{ text: `${written} nothing to ${name}, which takes follow(…) or a number.`, at }];
}
