/*
 * Builds the rows from which the editors are put together. A field joins a labelled row, the
 * control on which others hang their listeners, and a `read` that takes the value from the control
 * at the moment of asking, so no copy can fall behind. Rows are gathered by `section` and shown or
 * hidden by `showWhile`.
 */
import { createCustomSelect } from "../../ui/customSelect.ts";
import { element } from "../../ui/element.ts";

/** A control of an editor with its name beside it. */
export interface Field<Value> {
  readonly row: HTMLElement;
  readonly control: HTMLInputElement | HTMLButtonElement;
  read(): Value;
}

interface Range {
  readonly min?: number;
  readonly max?: number;
  readonly step: number;
}

export interface Slider extends Range {
  readonly min: number;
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
  // Set after the range, because a slider fits its value to the step it has at that moment: with
  // the default step of 1, a gain of 0.05 would become 0.
  control.value = String(value);
  const shown = element("output", {});
  const show = () => {
    shown.value = `${control.value}${unit}`;
  };
  // A value set from code fires no input event, so the number beside the slider follows the
  // performer's hand alone.
  control.addEventListener("input", show);
  show();
  return { row: rowOf(label, control, shown), control, read: () => control.valueAsNumber };
}

/** Reads `usual` while nothing useful stands in it. */
export function numberField(label: string, range: Range, value: number, usual: number): Field<number> {
  const control = element("input", { type: "number", inputmode: "decimal", ...rangeOf(range) });
  control.value = String(value);
  // Empty text gives NaN and 0 is falsy, so both read as `usual`. A typed number outside the range
  // comes back as it stands.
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
  const select = createCustomSelect(
    names.map((name) => ({ value: name, text: options[name] })),
    value,
  );
  return { row: rowOf(label, select.box), control: select.button, read: () => select.value };
}

export function checkField(label: string, value: boolean, id?: string): Field<boolean> {
  const control = element("input", { type: "checkbox", id });
  control.checked = value;
  return { row: rowOf(label, control), control, read: () => control.checked };
}

/** Shows a part of an editor only while a control says so. */
export function showWhile(test: () => boolean, control: HTMLElement, ...parts: readonly HTMLElement[]): void {
  // Runs once at the start and then at each change of the control. A hidden part keeps its values,
  // so they are there again when it is shown.
  const follow = () => {
    for (const part of parts) part.hidden = !test();
  };
  control.addEventListener("change", follow);
  follow();
}

/**
 * A label belongs to the first control inside it, so the slider has to come before its output.
 */
export function rowOf(label: string, ...controls: readonly HTMLElement[]): HTMLElement {
  return element("label", { class: "vlm-dialog-row" }, element("span", {}, label), ...controls);
}

/** The contents of fields, one below the other, under a name of their own. */
export function section(
  kind: "info" | "grouped" | "warning",
  heading: string,
  ...parts: readonly (HTMLElement | Pick<Field<unknown>, "row">)[]
): HTMLElement {
  return element(
    "div",
    { class: `vlm-dialog-section--${kind}` },
    element("strong", {}, heading),
    ...parts.map((part) => ("row" in part ? part.row : part)),
  );
}

/**
 * A missing bound stays undefined instead of becoming the text "undefined", while a bound of 0 is
 * kept as "0".
 */
function rangeOf({ min, max, step }: Range) {
  return { min: min?.toString(), max: max?.toString(), step: String(step) };
}
