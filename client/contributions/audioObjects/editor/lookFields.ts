/*
 * Builds the fields for an object's appearance and reads all of them back, including those hidden
 * at the moment. All of them are free, so they can be used while the cue's text alone counts, and
 * none of them rewrites it. Sizes are shown in handy units and turned back into the score's own
 * units on reading.
 */
import { element } from "../../../ui/element.ts";
import { choiceField, numberField, section, showWhile, sliderField } from "../../editors/fields.ts";
import { inHandyUnits, ofHandyUnits } from "../../handyUnit.ts";
import type { DisplayMode, ObjectLook } from "../audioObjects.ts";
import { type FormPart, free } from "./formPart.ts";

const MODES: Readonly<Record<DisplayMode, string>> = {
  waveform: "Waveform (box extent)",
  "waveform-line": "Waveform (line extent)",
  handle: "Handle (label + extent, no waveform)",
  hidden: "Hidden (trigger only)",
};
const EXTENTS = { box: "Box (draggable rect)", line: "Line (like text annotations)" };

/** How an object shows on the score. */
export function makeLookFields(look: ObjectLook): FormPart<Required<ObjectLook>> {
  // For objects stored without a display mode: only an explicit false in show hides them.
  const usual = look.show === false ? "hidden" : "waveform-line";
  const mode = free(choiceField("Display:", MODES, look.displayMode || usual));
  // In the same numbers on scores of pixels and of millimetres.
  const sizeField = (name: string, max: number, stored: number | undefined, usual: number) =>
    numberField(name, { min: 40, max, step: 10 }, stored ? Math.round(inHandyUnits(stored)) : usual, usual);
  const height = sizeField("Height:", 300, look.height, 120);
  const width = sizeField("Width:", 400, look.waveformWidth, 100);
  const extent = choiceField("Extent:", EXTENTS, look.extentStyle ?? "line");
  const font = sliderField(
    "Font:",
    { id: "aud-font", min: 8, max: 24, step: 1, unit: "px" },
    look.fontSize || 12,
  );
  const sizes = element("div", { class: "vlm-field-pair", "data-free": true }, height.row, width.row);
  const handle = section("grouped", "Handle Style", extent, font);
  handle.dataset["free"] = "";
  showWhile(() => mode.read().startsWith("waveform"), mode.control, sizes);
  // The width lies inside the pair that the line above governs. So "waveform" shows the height
  // alone, "waveform-line" shows both, and the other modes show neither.
  showWhile(() => mode.read() === "waveform-line", mode.control, width.row);
  showWhile(() => mode.read() === "handle", mode.control, handle);
  return {
    parts: [mode.row, sizes, handle],
    // The older-looking flag show is true for "waveform" alone, so "waveform-line" is stored with
    // false. That does not hide it on reopening, since a stored displayMode is looked at before
    // show.
    read: () => ({
      displayMode: mode.read(),
      show: mode.read() === "waveform",
      height: ofHandyUnits(Math.round(height.read())),
      waveformWidth: ofHandyUnits(Math.round(width.read())),
      fontSize: font.read(),
      extentStyle: extent.read(),
    }),
  };
}
