import type { Field } from "../../editors/fields.ts";

/** Some fields of an editor, and what they say together. */
export interface FormPart<Fields> {
  readonly parts: readonly HTMLElement[];
  read(): Fields;
}

/** Marks what a cue's text says nothing of: it stays in use while the text alone counts, and never changes it. */
export function free<Value>(field: Field<Value>): Field<Value> {
  field.row.dataset["free"] = "";
  return field;
}
