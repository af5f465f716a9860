import { element } from "../ui/element.ts";
import { type Sign, signPicture } from "../ui/signPicture.ts";

/** A button of the toolbars that lie over the score while somebody edits. */
export function signButton(sign: Sign, run: () => void, id?: string): HTMLButtonElement {
  const button = element("button", { id, type: "button", class: "icon-button" }, signPicture(sign));
  button.addEventListener("click", run);
  return button;
}

/** For eyes, for ears, and for a finger that holds the button. */
export function label(button: HTMLElement, text: string): void {
  button.title = text;
  button.setAttribute("aria-label", text);
}
