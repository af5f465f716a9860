import { holdFocus } from "./dialogFocus.ts";
import { element } from "./element.ts";

interface DialogLayer {
  readonly id: string;
  /** The id of the element that names the dialog. */
  readonly titleId: string;
  /** Left out: a click beside the card closes it. */
  readonly staysOpen?: true;
  readonly onClose?: () => void;
}

/** How to close each dialog, by its id. */
const dialogs = new Map<string, () => void>();

/**
 * Lays a card over the dimmed page and keeps the focus there; Escape closes it. An earlier dialog of the same id goes
 * first, so there is never a second one. The answer closes it.
 */
export function openDialogLayer(
  { id, titleId, staysOpen, onClose }: DialogLayer,
  card: HTMLElement,
): () => void {
  dialogs.get(id)?.();
  const layer = element(
    "div",
    { id, class: "vlm-overlay visible", role: "dialog", "aria-modal": "true", "aria-labelledby": titleId },
    card,
  );
  const close = () => {
    if (!dialogs.delete(id)) return;
    layer.remove();
    releaseFocus();
    onClose?.();
  };
  dialogs.set(id, close);
  layer.addEventListener("click", (event) => {
    if (event.target === layer && !staysOpen) close();
  });
  document.body.append(layer);
  const releaseFocus = holdFocus(layer, close);
  return close;
}
