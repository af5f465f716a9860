import { type CueKind, canFollow } from "../../parser/kinds/cueKind.ts";
import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { nameIn, namesOf } from "../../parser/kinds/parameter.ts";
import { readStrictly } from "../../parser/parseCue.ts";
import { LINK_CALLS } from "../../parser/signalReferences.ts";
import { showPlace } from "../../parser/tokenReader.ts";
import type { Written, WrittenCue, WrittenParameter, WrittenStep } from "../../parser/writtenValue.ts";
import { likelyMeant } from "./likelyMeant.ts";
import { misfitsIn } from "./misfits.ts";
import { doubtfulRounds } from "./patternRounds.ts";
import type { Slip } from "./slip.ts";
import { slipsInLink } from "./slipsInLink.ts";
import { anyOf, takenBy } from "./takenBy.ts";

/** What is mistyped in a cue: names that it does not know, and values that mean nothing to it. Throws as reading does. */
export function slipsIn(text: string): Slip[] {
  const { cues, ignored } = readStrictly(text);
  const slips = [...cues.flatMap((cue) => slipsOf(cue, text)), ...doubtfulRounds(text)];
  if (slips.length > 0 || ignored === undefined) return slips.sort((one, other) => one.at - other.at);
  return [{ text: `Without effect, ${showPlace(text, ignored)}`, at: ignored }];
}

function slipsOf({ type, parameters: written, start }: WrittenCue, text: string): Slip[] {
  const kind = CUE_KINDS[type];
  const { words, parameters, needs } = kind;
  const name = words[0] ?? "";
  const slips = slipsAmong(written, { ...kind, name }, text);
  if (!needs || written.some(({ key }) => needs.includes(nameIn(parameters, key) ?? ""))) return slips;
  const lacking = anyOf(needs.map((one) => (one === UNNAMED ? "a value" : `“${one}”`)));
  return [{ text: `Without ${lacking}, ${name}(…) does nothing.`, at: start }, ...slips];
}

/** A cue, or a parameter that has some of its own. */
interface Taker extends Pick<CueKind, "parameters" | "takesOthers" | "follows"> {
  readonly name: string;
}

function slipsAmong(written: readonly WrittenParameter[], taker: Taker, text: string): Slip[] {
  return written.flatMap((each) => {
    const { key, value, start, end } = each;
    const parameter = taker.parameters[nameIn(taker.parameters, key) ?? ""] ?? taker.takesOthers;
    if (!parameter) return strangeName(each, taker);
    const { needs } = parameter;
    if (needs && !written.some((other) => nameIn(taker.parameters, other.key) === needs))
      return [{ text: `“${key}” does nothing without “${needs}”.`, at: start }];
    if (value.kind === "call" && LINK_CALLS.has(value.name) && canFollow(taker, key))
      return slipsInLink(value, start);
    const { fields } = parameter;
    if (value.kind === "record" && fields)
      return slipsAmong(value.entries, { name: key, parameters: fields }, text);
    const owner = key === UNNAMED ? taker.name : `“${key}”`;
    const misfits = misfitsIn(value, parameter, start);
    const strange = misfits.map(({ image = text.slice(start, end), at, meant }) => {
      const advice = meant ? `. Do you mean “${meant}”?` : `, which takes ${takenBy(parameter)}.`;
      return { text: `“${image}” means nothing to ${owner}${advice}`, at };
    });
    return fields
      ? [...strange, ...slipsAmong(notesIn(value), { name: key, parameters: fields }, text)]
      : strange;
  });
}

/** The parameters that the notes of a pattern have for themselves. */
function notesIn(value: Written | WrittenStep): readonly WrittenParameter[] {
  if (value.kind === "synthStep") return value.parameters;
  return value.kind === "pattern" ? value.steps.flatMap(notesIn) : [];
}

function strangeName({ key, start }: WrittenParameter, { name, parameters }: Taker): Slip[] {
  // What stands first without a name is told by what the cue needs.
  if (key === UNNAMED) return [];
  const offered = Object.entries(parameters).filter(([, { isQuiet }]) => !isQuiet);
  const meant = likelyMeant(key, namesOf(Object.fromEntries(offered)));
  const advice = meant ? `Do you mean “${meant}”?` : `${name} knows nothing of that name.`;
  return [{ text: `“${key}” has no effect. ${advice}`, at: start }];
}

/** The key under which the parser puts a value that stands first, without a name. */
const UNNAMED = "values";
