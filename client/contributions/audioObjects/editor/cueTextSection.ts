/*
 * Pairs the cue's text with the switch that makes it count alone. A change tells the text box
 * first and then the form, which switches its other controls.
 */
import { element } from "../../../ui/element.ts";
import type { CueTextBox } from "../../editors/cueTextBox.ts";
import { checkField } from "../../editors/fields.ts";

/** Folds the cue's text away, and lets a performer say that it alone counts. */
export function makeCueTextSection(text: CueTextBox, isAlone: boolean, onAlone: (isAlone: boolean) => void) {
  const alone = checkField("Edit DSL directly (disables form fields)", isAlone, "dsl-only-mode");
  alone.control.addEventListener("change", () => {
    text.countAlone(alone.read());
    onAlone(alone.read());
  });
  // The section is free, so the form leaves the switch itself usable while the text alone counts.
  // It starts unfolded where a text overrides the form.
  const section = element(
    "details",
    { class: "cue-text-section", open: text.override() !== null, "data-free": true },
    element("summary", {}, element("strong", {}, "DSL Expression"), text.badge),
    alone.row,
    text.area,
  );
  return { section, isAlone: alone.read };
}
