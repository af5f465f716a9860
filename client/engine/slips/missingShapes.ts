import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import { nameIn, type Parameter, type Parameters, type TextMeaning } from "../../parser/kinds/parameter.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import type { Written, WrittenCue, WrittenParameter } from "../../parser/writtenValue.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { isOnAnyPage } from "../../score/macros/pageNames.ts";
import { isWordOf, misfitsIn, unquoted } from "./misfits.ts";
import { misspeltSignals } from "./misspeltSignals.ts";
import type { Slip } from "./slip.ts";

/** The shapes and lines that the cues of this element name and nobody has drawn, and signals that are misspelt. */
export function missingShapes(cues: readonly WrittenCue[], element: Element | null): Slip[] {
  return cues.flatMap(({ type, parameters }) =>
    parameters.flatMap((written) => missingIn(written, CUE_KINDS[type].parameters, element)),
  );
}

function missingIn({ key, value }: WrittenParameter, known: Parameters, element: Element | null): Slip[] {
  const parameter = known[nameIn(known, key) ?? ""];
  const isCompared = value.kind === "Condition" || parameter?.text === "condition";
  if (value.kind === "call" || isCompared) return misspeltSignals(value);
  const kind = KINDS[parameter?.text ?? "any"];
  // What is another word misspelt is told as such.
  if (!parameter || !kind || misfitsIn(value, parameter, 0).length > 0) return [];
  const isMissing = (name: string) =>
    !isWordOf(name, parameter) &&
    (parameter.text !== "starter" || isObjectTrig(name)) &&
    !finds(parameter, name, element);
  return namesIn(value)
    .filter(({ name }) => name && isMissing(name))
    .map(({ name, at }) => ({ text: `there is no ${kind} called “${name}”.`, at }));
}

const KINDS: Readonly<Partial<Record<TextMeaning, string>>> = {
  shape: "shape",
  line: "line",
  starter: "shape",
};

/** The names in a value. A list within the list is a point, and names nothing. */
function namesIn(value: Written): { name: string; at: number }[] {
  if (value.kind === "list")
    return value.items.flatMap((item) => (item.kind === "list" ? [] : namesIn(item)));
  return "start" in value ? [{ name: unquoted(value.image), at: value.start }] : [];
}

/** Whether there is what a parameter names. A cue that is written for no element yet may stand on any. */
function finds({ text, byUid }: Parameter, name: string, element: Element | null): boolean {
  // The shape may stand on a page that nobody has opened.
  if (byUid || text === "starter") return isDrawn(name, element) || isOnAnyPage(name);
  const shape = shapeNamed(element, name) ?? (element ? null : findElementByUid(name));
  return text === "line" ? shape instanceof SVGGeometryElement : shape !== null;
}

/** Whether any element answers to the name. The first test is the quick one: it knows all names at once. */
export function isDrawn(name: string, element: Element | null): boolean {
  return (findElementByUid(name) ?? shapeNamed(element, name)) !== null;
}
