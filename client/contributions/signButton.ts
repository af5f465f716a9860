import { element } from "../ui/element.ts";
import { svgElement } from "../ui/svgElement.ts";

/** A button of the toolbars that lie over the score while somebody edits. */
export function signButton(
  sign: `assets/icons.svg#${string}`,
  run: () => void,
  id?: string,
): HTMLButtonElement {
  const picture = svgElement(
    "svg",
    { class: "icon", viewBox: "0 0 24 24", "aria-hidden": "true" },
    svgElement("use", { href: sign }),
  );
  const button = element("button", { id, type: "button", class: "icon-button" }, picture);
  button.addEventListener("click", run);
  return button;
}

/** For eyes, for ears, and for a finger that holds the button. */
export function label(button: HTMLElement, text: string): void {
  button.title = text;
  button.setAttribute("aria-label", text);
}
