import { element } from "../../ui/element.ts";

/** A control of an editor with its name beside it. */
export interface Field<Value> {
  readonly row: HTMLElement;
  readonly control: HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;
  read(): Value;
}

interface Range {
  readonly min: number;
  readonly max?: number;
  readonly step: number;
}

export interface Slider extends Range {
  readonly id?: string;
  readonly max: number;
  /** Stands behind the value. */
  readonly unit?: string;
}

export function sliderField(
  label: string,
  { id, unit = "", ...range }: Slider,
  value: number,
): Field<number> {
  const control = element("input", { type: "range", id, ...rangeOf(range) });
  control.value = String(value);
  const shown = element("output", {});
  const show = () => {
    shown.value = `${control.value}${unit}`;
  };
  control.addEventListener("input", show);
  show();
  return { row: rowOf(label, control, shown), control, read: () => control.valueAsNumber };
}

/** Reads `usual` while nothing useful stands in it. */
export function numberField(label: string, range: Range, value: number, usual: number): Field<number> {
  const control = element("input", { type: "number", inputmode: "decimal", ...rangeOf(range) });
  control.value = String(value);
  return { row: rowOf(label, control), control, read: () => Number.parseFloat(control.value) || usual };
}

export function textField(label: string, value: string, placeholder = ""): Field<string> {
  const control = element("input", { type: "text", placeholder, autocomplete: "off" });
  control.value = value;
  return { row: rowOf(label, control), control, read: () => control.value.trim() };
}

/** `options` are the values with what is shown for them. */
export function choiceField<Value extends string>(
  label: string,
  options: Readonly<Record<Value, string>>,
  value: Value,
): Field<Value> {
  const names = Object.keys(options) as Value[];
  const control = element(
    "select",
    {},
    ...names.map((name) => element("option", { value: name }, options[name])),
  );
  control.value = value;
  return {
    row: rowOf(label, control),
    control,
    read: () => names.find((name) => name === control.value) ?? value,
  };
}

export function checkField(label: string, value: boolean, id?: string): Field<boolean> {
  const control = element("input", { type: "checkbox", id });
  control.checked = value;
  return { row: rowOf(label, control), control, read: () => control.checked };
}

/** Shows a part of an editor only while a control says so. */
export function showWhile(test: () => boolean, control: HTMLElement, ...parts: readonly HTMLElement[]): void {
  const follow = () => {
    for (const part of parts) part.hidden = !test();
  };
  control.addEventListener("change", follow);
  follow();
}

function rowOf(label: string, ...controls: readonly HTMLElement[]): HTMLElement {
  return element("label", { class: "vlm-dialog-row" }, element("span", {}, label), ...controls);
}

function rangeOf({ min, max, step }: Range) {
  return { min: String(min), max: max === undefined ? undefined : String(max), step: String(step) };
}
