import { isListOpen } from "./dropDown.ts";
import { registerEscapeLayer } from "./escape.ts";

const FOCUSABLE = 'button, input, select, textarea, a[href], [tabindex="0"]';

/** How to close the dialogs that are open, the innermost last. */
const open: (() => void)[] = [];

export const isDialogOpen = (): boolean => open.length > 0;

/**
 * Moves the focus to an opened dialog and keeps it there; Escape closes. No field is entered, since that would
 * bring up a tablet's keyboard. The answer gives the focus back to where it was.
 */
export function holdFocus(dialog: HTMLElement, close: () => void): () => void {
  const before = document.activeElement;
  const release = new AbortController();
  dialog.addEventListener("keydown", (event) => handleKey(event, dialog, close), { signal: release.signal });
  open.push(close);
  registerEscapeLayer({
    id: "dialog",
    tier: "popup",
    // A list that opens in a dialog closes first.
    isActive: () => open.length > 0 && !isListOpen(),
    dismiss: () => open.at(-1)?.(),
  });
  dialog.tabIndex = -1;
  dialog.focus();
  return () => {
    release.abort();
    open.splice(open.indexOf(close), 1);
    if (before instanceof HTMLElement) before.focus();
    // What had the focus may be hidden by now, and the button of a dialog that fades would take the next key.
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement && dialog.contains(activeElement)) activeElement.blur();
  };
}

function handleKey(event: KeyboardEvent, dialog: HTMLElement, close: () => void): void {
  // The keys of the score stay out of a dialog.
  event.stopPropagation();
  // In a field; anywhere else the key has closed the dialog before it came here.
  if (event.key === "Escape") close();
  if (event.key !== "Tab") return;
  const stops = focusableIn(dialog);
  const [first, last] = [stops[0], stops.at(-1)];
  const active = document.activeElement;
  if (event.shiftKey ? active === first || active === dialog : active === last) {
    event.preventDefault();
    (event.shiftKey ? last : first)?.focus();
  }
}

function focusableIn(dialog: HTMLElement): HTMLElement[] {
  return [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => !stop.matches(":disabled") && stop.offsetParent !== null,
  );
}
