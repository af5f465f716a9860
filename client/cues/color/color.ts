/*
 * Defines the colour cue by handing its steps to `defineElementCue`. Planning sorts the written
 * values into a mode, and that mode later decides whether the run goes round the hues or from
 * colour to colour. The plan also carries values and target, so posing and running work from the
 * same reading.
 */
import { defineElementCue } from "../../animation/elementCue.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { isNode } from "../../parser/nodes.ts";
import { parseColorToHSL } from "./anyColour.ts";
import { cycleHues } from "./hueCycle.ts";
import { applyColor, takeColorOff } from "./paint.ts";
import { passColours } from "./passColours.ts";

/** `color(hue)` runs through the hues, `color([red, gold])` through its colours. */
defineElementCue("cueColor", {
  manners: { valueAt: "center", startsAsWritten: true },
  plan(args) {
    const values = args["vals"] ?? args["values"];
    const mode = readMode(values);
    if (mode) return { ...mode, values, args, target: targetOf(args) };
    console.warn("[color] no vals:/values: found — nothing to animate.", args);
    return null;
  },
  pose({ element }, { values, target }) {
    // Just a list or a pattern has a first colour to show in advance. A hue run keeps the
    // element's own strength and lightness, and a single colour is approached from the present
    // one.
    const list = isNode(values, "pattern") ? values.values : values;
    const first = Array.isArray(list) ? parseColorToHSL(list[0]) : null;
    if (first) applyColor(element, first, target);
  },
  begin(stage, { mode, values, target, args }) {
    const run = mode === "hue-cycle" ? cycleHues : passColours;
    return run(stage, values, target, args);
  },
  rest: ({ element }) => takeColorOff(element),
});

function readMode(values: CueValue | undefined): { readonly mode: string; readonly listedAs: string } | null {
  const isHue = values === "hue" || (isNode(values, "funcCall") && values.name === "hue");
  if (isHue) return { mode: "hue-cycle", listedAs: "color-hue" };
  if (isNode(values, "pattern")) return { mode: "sequence-pattern", listedAs: "color-sequence" };
  // A list is accepted without a look at its entries, while a single value must be a readable
  // colour.
  const isColour = Array.isArray(values) || parseColorToHSL(values) !== null;
  return isColour ? { mode: "sequence", listedAs: "color-sequence" } : null;
}

function targetOf({ target = "" }: ParamsOf<"cueColor">): string {
  return String(target).trim().toLowerCase();
}
