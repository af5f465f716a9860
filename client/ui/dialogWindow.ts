import type { Scope } from "../core/scope.ts";
import { openDialogLayer } from "./dialogLayer.ts";
import { element } from "./element.ts";

export interface DialogWindow {
  readonly id: string;
  readonly heading: string;
  /** A class of the card. */
  readonly class?: string;
  /** Left out: a click beside the card closes it. */
  readonly staysOpen?: true;
}

/**
 * A dialog with much in it: its head, with a cross that closes it, stays where it is. It is there as long as its scope,
 * and whatever closes it ends that.
 */
export function openDialogWindow(
  { id, heading, class: look = "", staysOpen }: DialogWindow,
  scope: Scope,
  ...content: readonly HTMLElement[]
): { readonly card: HTMLElement; readonly title: HTMLElement } {
  const title = element("h2", { class: "vlm-dialog-title", id: `${id}-title` }, heading);
  const cross = element(
    "button",
    { type: "button", class: "vlm-dialog-close", title: "Close", "aria-label": "Close" },
    "×",
  );
  cross.addEventListener("click", scope.dispose);
  const head = element("div", { class: "vlm-dialog-header" }, title, cross);
  const card = element("div", { class: `vlm-modal ${look}` }, head, ...content);
  scope.add(
    openDialogLayer({ id, titleId: title.id, ...(staysOpen && { staysOpen }), onClose: scope.dispose }, card),
  );
  return { card, title };
}
