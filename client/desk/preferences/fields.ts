/*
 * Builds the rows of a preferences dialog, one for each call of `showField`. The kind of the row
 * picks the control, and the stored value, or else the row's default, fills it. Nothing is written
 * back from here: each row comes with a `read` that looks at its control at the moment it is
 * called.
 */
import type { DialogRow } from "../../../common/preferences/rows.ts";
import { rgbToHex } from "../../ui/colors.ts";
import { element } from "../../ui/element.ts";

export type FieldValue = string | number | boolean;

export interface ShownField {
  /**
   * The label with the control inside it, so that a click on the words reaches the control too.
   */
  readonly row: HTMLElement;
  /** What the performer has entered or chosen. */
  read(): FieldValue;
}

/** A field of the dialog. What a project has stored may be of any type, and counts as its field takes it. */
export function showField(key: string, row: DialogRow, stored: unknown): ShownField {
  const { label } = row;
  // Only null and undefined give way to the default; a stored false, 0 or empty text stays.
  const value = stored ?? row.default;
  const id = `pref-${key}`;
  switch (row.kind) {
    case "switch": {
      const box = element("input", { id, type: "checkbox", class: "switch", checked: Boolean(value) });
      return { row: small(label, box), read: () => box.checked };
    }
    case "color":
      return colorField(id, row, String(value));
    case "choice": {
      const select = element("select", { id }, ...row.options.map((option) => new Option(option, option)));
      // A select given a value outside its options would have nothing chosen, so an unknown one
      // becomes the default.
      select.value = row.options.includes(String(value)) ? String(value) : row.default;
      return { row: wide(label, select), read: () => select.value };
    }
    case "text": {
      const { placeholder } = row;
      const text = element("input", {
        id,
        type: "text",
        value: String(value),
        placeholder,
        autocomplete: "off",
      });
      return { row: wide(label, text), read: () => text.value };
    }
    case "number":
    case "width":
      return numberField(id, row, String(value));
  }
}

/** A picker knows no transparency: what the colour had of it, it keeps. */
function colorField(
  id: string,
  { label, default: fallback }: DialogRow & { kind: "color" },
  color: string,
): ShownField {
  const { hex, alpha } = splitColor(color, fallback);
  const picker = element("input", { id, type: "color", value: hex });
  // An untouched picker gives back the stored text as it was, even a colour name. After a change
  // the old transparency is added: half-clear red turned to green reads "#00ff0080".
  return { row: small(label, picker), read: () => (picker.value === hex ? color : picker.value + alpha) };
}

function numberField(
  id: string,
  { label, min, max, step, isSlider, default: fallback }: DialogRow & { kind: "number" | "width" },
  value: string,
): ShownField {
  const limits = { min: String(min), max: String(max), step: String(step) };
  const input = element("input", { id, type: isSlider ? "range" : "number", ...limits, value });
  // An empty field counts as 0, and 0 gives the default.
  const read = () => Number(input.value) || fallback;
  if (!isSlider) return { row: wide(label, input), read };
  // Taken from the input and not from `value`, since a slider moves what it is given to its limits
  // and steps.
  const shown = element("output", { id: `${id}-value`, for: id }, input.value);
  input.addEventListener("input", () => {
    shown.value = input.value;
  });
  return { row: wide(label, input, shown), read };
}

const small = (label: string, control: HTMLElement) =>
  element("label", { class: "pref-small" }, element("span", {}, label), control);

const wide = (label: string, ...controls: HTMLElement[]) =>
  element("label", { class: "pref-wide" }, element("span", {}, label), ...controls);

/** Any colour of a style sheet, as the browser understands it. */
function splitColor(color: string, fallback: string): { hex: string; alpha: string } {
  // The canvas is never shown: its `fillStyle` takes a colour in any notation and gives it back in
  // a uniform one.
  const paint = document.createElement("canvas").getContext("2d");
  // Without a canvas the text is taken as "#rrggbbaa" and cut after the seventh character.
  if (!paint) return { hex: color.slice(0, 7), alpha: color.slice(7) };
  // One that it does not know changes nothing.
  paint.fillStyle = fallback;
  paint.fillStyle = color;
  const read = String(paint.fillStyle);
  const [red, green, blue, opacity] = (read.match(/[\d.]+/g) ?? []).map(Number);
  // An opaque colour comes back as "#rrggbb". Its digits would match the pattern above as well, so
  // the "#" has to be looked for.
  if (read.startsWith("#") || red === undefined || green === undefined || blue === undefined) {
    return { hex: read, alpha: "" };
  }
  // "rgba(255, 0, 0, 0.5)" gives 0.5 × 255, rounded to 128, which is "80". Small values are
  // padded, 5 to "05", to keep two digits.
  const alpha = Math.round((opacity ?? 1) * 255);
  return { hex: rgbToHex(red, green, blue), alpha: alpha.toString(16).padStart(2, "0") };
}
