import { openDialogLayer } from "./dialogLayer.ts";
import { element } from "./element.ts";

export interface DialogCard {
  readonly card: HTMLElement;
  close(): void;
}

/** A card over the dimmed page, which a click beside it or Escape closes. There is never a second one of an id. */
export function openDialogCard(id: string, heading: string, ...content: HTMLElement[]): DialogCard {
  const title = element("h2", { class: "vlm-dialog-title", id: `${id}-title` }, heading);
  const card = element("div", { class: "vlm-modal dialog-card" }, title, ...content);
  return { card, close: openDialogLayer({ id, titleId: title.id }, card) };
}

export type Tone = "plain" | "good" | "bad";
export type Say = (text: string, tone?: Tone) => void;

/** The line of a dialog that tells how things went. */
export function messageLine(id: string): { line: HTMLElement; say: Say } {
  const line = element("div", { id, class: "dialog-message", role: "status" });
  return {
    line,
    say(text, tone = "plain") {
      line.textContent = text;
      line.dataset.tone = tone;
    },
  };
}

export function button(
  label: string,
  run: () => void,
  attributes: Record<string, string> = {},
): HTMLButtonElement {
  const made = element("button", { type: "button", class: "button", ...attributes }, label);
  made.addEventListener("click", run);
  return made;
}

/** A row with a field: Enter in it presses the dialog's button of the type "submit". */
export function fieldRow(attributes: Record<string, string>, ...content: HTMLElement[]): HTMLFormElement {
  const row = element("form", { class: "dialog-row", ...attributes }, ...content);
  row.addEventListener("submit", (event) => event.preventDefault());
  return row;
}
