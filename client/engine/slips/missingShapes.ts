import { CUE_KINDS } from "../../parser/kinds/cueKinds.ts";
import type { Parameter, TextMeaning } from "../../parser/kinds/parameter.ts";
import { isObjectTrig } from "../../parser/trigModes.ts";
import type { Written, WrittenCue } from "../../parser/writtenValue.ts";
import { shapeNamed } from "../../score/drawnName.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { isWordOf, misfitsIn, unquoted } from "./misfits.ts";
import type { Slip } from "./slip.ts";

/** The shapes and lines that the cues of this element name and nobody has drawn. */
export function missingShapes(cues: readonly WrittenCue[], element: Element | null): Slip[] {
  return cues.flatMap(({ type, parameters }) =>
    parameters.flatMap(({ key, value }) => {
      const parameter: Parameter | undefined = CUE_KINDS[type].parameters[key];
      const called = KINDS[parameter?.text ?? "any"];
      // What is another word misspelt is told as such.
      if (!parameter || !called || misfitsIn(value, parameter, 0).length > 0) return [];
      return namesIn(value)
        .filter(({ name }) => !isWordOf(name, parameter) && !isDrawn(name, element))
        .filter(({ name }) => parameter.text !== "starter" || isObjectTrig(name))
        .filter(() => type !== "cueUi" || !hasPages())
        .map(({ name, at }) => ({ text: `there is no ${called} called “${name}”.`, at }));
    }),
  );
}

const KINDS: Readonly<Partial<Record<TextMeaning, string>>> = {
  shape: "shape",
  line: "line",
  starter: "shape",
};

/** A list within the list is a point. */
function namesIn(value: Written): { name: string; at: number }[] {
  if (value.kind === "list")
    return value.items.flatMap((item) => (item.kind === "list" ? [] : namesIn(item)));
  return "start" in value ? [{ name: unquoted(value.image), at: value.start }] : [];
}

/** The first way knows all names at once. */
export function isDrawn(name: string, element: Element | null): boolean {
  return (findElementByUid(name) ?? shapeNamed(element, name)) !== null;
}

/** What a cue shows and hides may stand on one that nobody has opened. */
function hasPages(): boolean {
  return document.querySelector('[data-velmora*="page("]') !== null;
}
