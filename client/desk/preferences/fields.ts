import { rgbToHex } from "../../ui/colors.ts";
import { element } from "../../ui/element.ts";
import type { PreferenceField } from "./tabs.ts";

export type FieldValue = string | number | boolean;

export interface ShownField {
  readonly row: HTMLElement;
  /** As the performer has left it. */
  read(): FieldValue;
}

/** A field of the dialog. What a project has stored may be of any type, and counts as its field takes it. */
export function showField(field: PreferenceField, stored: unknown): ShownField {
  const value = stored ?? field.default ?? "";
  const id = `pref-${field.key}`;
  switch (field.type) {
    case "checkbox": {
      const box = element("input", { id, type: "checkbox", class: "switch", checked: Boolean(value) });
      return { row: small(field.label, box), read: () => box.checked };
    }
    case "color":
      return colorField(field, String(value));
    case "select": {
      const select = element("select", { id }, ...field.options.map((option) => new Option(option, option)));
      select.value = field.options.includes(String(value)) ? String(value) : field.default;
      return { row: wide(field.label, select), read: () => select.value };
    }
    case "text": {
      const { placeholder } = field;
      const text = element("input", {
        id,
        type: "text",
        value: String(value),
        placeholder,
        autocomplete: "off",
      });
      return { row: wide(field.label, text), read: () => text.value };
    }
    case "number":
    case "range":
      return numberField(field, String(value));
  }
}

/** A picker knows no transparency: what the colour had of it, it keeps. */
function colorField(
  { key, label, default: fallback }: PreferenceField & { type: "color" },
  color: string,
): ShownField {
  const { hex, alpha } = splitColor(color, fallback);
  const picker = element("input", { id: `pref-${key}`, type: "color", value: hex });
  return { row: small(label, picker), read: () => (picker.value === hex ? color : picker.value + alpha) };
}

function numberField(
  { key, label, type, min, max, step, default: fallback }: PreferenceField & { type: "number" | "range" },
  value: string,
): ShownField {
  const id = `pref-${key}`;
  const limits = { min: String(min), max: String(max), step: String(step) };
  const input = element("input", { id, type, ...limits, value });
  const read = () => Number(input.value) || fallback;
  if (type === "number") return { row: wide(label, input), read };
  const shown = element("output", { id: `${id}-value`, for: id }, input.value);
  input.addEventListener("input", () => {
    shown.value = input.value;
  });
  return { row: wide(label, input, shown), read };
}

const small = (label: string, control: HTMLElement) =>
  element(
    "label",
    { class: label.length > 24 ? "pref-small is-long" : "pref-small" },
    element("span", {}, label),
    control,
  );

const wide = (label: string, ...controls: HTMLElement[]) =>
  element("label", { class: "pref-wide" }, element("span", {}, label), ...controls);

/** Any colour of a style sheet, as the browser understands it. */
function splitColor(color: string, fallback: string): { hex: string; alpha: string } {
  const paint = document.createElement("canvas").getContext("2d");
  if (!paint) return { hex: color.slice(0, 7), alpha: color.slice(7) };
  // One that it does not know changes nothing.
  paint.fillStyle = fallback;
  paint.fillStyle = color;
  const read = String(paint.fillStyle);
  const [red, green, blue, opacity] = (read.match(/[\d.]+/g) ?? []).map(Number);
  if (read.startsWith("#") || red === undefined || green === undefined || blue === undefined) {
    return { hex: read, alpha: "" };
  }
  const alpha = Math.round((opacity ?? 1) * 255);
  return { hex: rgbToHex(red, green, blue), alpha: alpha.toString(16).padStart(2, "0") };
}
