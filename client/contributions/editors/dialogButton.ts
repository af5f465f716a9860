import { element } from "../../ui/element.ts";

export function dialogButton(
  text: string,
  kind: "ghost" | "danger" | "primary",
  run: () => void,
): HTMLButtonElement {
  const made = element("button", { type: "button", class: `vlm-dialog-btn vlm-dialog-btn--${kind}` }, text);
  made.addEventListener("click", run);
  return made;
}
