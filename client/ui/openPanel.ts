import { makeScope, type Scope } from "../core/scope.ts";
import { element } from "./element.ts";
import { registerEscapeLayer } from "./escape.ts";
import { makeDraggable } from "./panel.ts";

export interface PanelOptions {
  /** An earlier panel of the same id closes first. */
  readonly id: string;
  readonly heading: string;
  /** Says how it looks: "panel", "dark-panel" for what lies over the score for long, or "vlm-popup" for an editor. */
  readonly class: string;
  /** Left out, as that of other panels. */
  readonly headClass?: string;
  /** Of its upper left corner in the window, in px; it is moved to where all of it can be seen. */
  readonly place?: { readonly x: number; readonly y: number };
  /** Stand at the right of the head, before the button that closes. */
  readonly tools?: readonly HTMLElement[];
  /** However it was closed. */
  readonly onClose?: () => void;
}

export interface Panel {
  readonly panel: HTMLElement;
  /** Ends as the panel closes. */
  readonly scope: Scope;
  close(): void;
}

/** How far a panel stays from the window's edges when it opens, in px. */
const MARGIN = 20;

/** By their ids, in the order in which they were opened. */
const open = new Map<string, Panel>();

/**
 * Opens a sheet for one occasion, such as an editor: its head moves it, and closed by its cross or Escape it is gone. What
 * stays for the length of a session is a `makePanel`.
 */
export function openPanel(options: PanelOptions, ...content: readonly Node[]): Panel {
  open.get(options.id)?.close();
  const title = element("span", { id: `${options.id}-title` }, options.heading);
  const closeButton = element(
    "button",
    { type: "button", class: "close-button", title: "Close", "aria-label": "Close" },
    "×",
  );
  const head = element(
    "div",
    { class: options.headClass ?? "panel-header" },
    title,
    ...(options.tools ?? []),
    closeButton,
  );
  const panel = element(
    "div",
    { id: options.id, class: options.class, role: "dialog", "aria-labelledby": title.id },
    head,
    ...content,
  );
  const scope = makeScope();
  const made: Panel = { panel, scope, close: scope.dispose };
  open.set(options.id, made);
  scope.add(() => {
    panel.remove();
    open.delete(options.id);
    options.onClose?.();
  });
  closeButton.addEventListener("click", made.close);
  document.body.append(panel);
  if (options.place) {
    placePanel(panel, options.place);
    // One that grows comes back into the window.
    const sizes = new ResizeObserver(() => placePanel(panel, { x: panel.offsetLeft, y: panel.offsetTop }));
    sizes.observe(panel);
    scope.add(() => sizes.disconnect());
  }
  makeDraggable(panel, head);
  registerEscapeLayer({
    ...{ id: "panels", tier: "panel" },
    isActive: () => open.size > 0,
    dismiss: () => [...open.values()].at(-1)?.close(),
  });
  return made;
}

/** Puts what floats over the page as near to a place as the window lets it. */
export function placePanel(
  panel: HTMLElement,
  { x, y }: { readonly x: number; readonly y: number },
  margin = MARGIN,
): void {
  const { offsetWidth, offsetHeight } = panel;
  panel.style.left = `${Math.max(margin, Math.min(x, innerWidth - offsetWidth - margin))}px`;
  panel.style.top = `${Math.max(margin, Math.min(y, innerHeight - offsetHeight - margin))}px`;
}
