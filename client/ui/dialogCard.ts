import { holdFocus } from "./dialogFocus.ts";
import { element } from "./element.ts";

export interface DialogCard {
  readonly card: HTMLElement;
  close(): void;
}

/** How to close each card, by its id. */
const cards = new Map<string, () => void>();

/**
 * A card over the dimmed page, which a click beside it or Escape closes. An earlier dialog of the same id goes
 * first, so there is never a second one.
 */
export function openDialogCard(id: string, heading: string, ...content: HTMLElement[]): DialogCard {
  cards.get(id)?.();
  const title = element("h2", { class: "vlm-dialog-title", id: `${id}-title` }, heading);
  const card = element("div", { class: "vlm-modal dialog-card" }, title, ...content);
  const layer = element(
    "div",
    { id, class: "vlm-overlay visible", role: "dialog", "aria-modal": "true", "aria-labelledby": title.id },
    card,
  );
  const close = () => {
    if (!cards.delete(id)) return;
    layer.remove();
    releaseFocus();
  };
  cards.set(id, close);
  layer.addEventListener("click", (event) => {
    if (event.target === layer) close();
  });
  document.body.append(layer);
  const releaseFocus = holdFocus(layer, close);
  return { card, close };
}

export type Tone = "plain" | "good" | "bad";

/** The line of a dialog that tells how things went. */
export function messageLine(id: string): { line: HTMLElement; say(text: string, tone?: Tone): void } {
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
