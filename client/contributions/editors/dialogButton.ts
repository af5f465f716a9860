/*
 * Builds a dialog button whose text in lower case becomes a class, so "Save" is found as
 * `save-btn`.
 */
import { element } from "../../ui/element.ts";

export function dialogButton(
  text: string,
  kind: "ghost" | "danger" | "primary",
  run: () => void,
): HTMLButtonElement {
  const classes = `vlm-dialog-btn vlm-dialog-btn--${kind} ${text.toLowerCase()}-btn`;
  const made = element("button", { type: "button", class: classes }, text);
  made.addEventListener("click", run);
  return made;
}
