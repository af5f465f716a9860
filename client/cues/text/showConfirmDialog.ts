/*
 * Lays a modal question over the page and settles its promise once, with true only for the confirm
 * button. The cancel button, a click beside the card, the callback given to holdFocus and the end
 * of the caller's scope all settle it with false. Each answer disposes a child scope, which takes
 * the layer away.
 */
import type { Scope } from "../../core/scope.ts";
import { button } from "../../ui/dialogCard.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { element } from "../../ui/element.ts";

/** Asks before something ends that many look at. Whatever is not a yes is a no, also the end of the scope. */
export function showConfirmDialog(
  message: string,
  scope: Scope,
  confirmText = "Yes",
  cancelText = "No",
): Promise<boolean> {
  return new Promise((resolve) => {
    const open = scope.child();
    const answer = (isYes: boolean) => {
      resolve(isYes);
      open.dispose();
    };
    const confirm = button(confirmText, () => answer(true), { class: "button button--danger" });
    const layer = element(
      "div",
      { class: "vlm-overlay visible cue-text-confirm", role: "alertdialog", "aria-label": message },
      element(
        "div",
        { class: "vlm-modal dialog-card" },
        element("p", {}, message),
        element(
          "div",
          { class: "dialog-footer" },
          confirm,
          button(cancelText, () => answer(false)),
        ),
      ),
    );
    layer.addEventListener("click", (event) => event.target === layer && answer(false));
    document.body.append(layer);
    open.add(holdFocus(layer, () => answer(false)));
    // Runs after an answer, too. A promise keeps its first result, so this false counts only where
    // the scope ends unanswered, and answer has to resolve before it disposes.
    open.add(() => {
      layer.remove();
      resolve(false);
    });
    confirm.focus();
  });
}
