import { makeListeners } from "../core/listeners.ts";
import { makeScope } from "../core/scope.ts";
import { followDrag } from "./drag.ts";
import { element } from "./element.ts";
import { registerEscapeLayer } from "./escape.ts";

export interface Panel {
  readonly panel: HTMLElement;
  /** Its name, which can say for a moment what has happened. */
  readonly title: HTMLElement;
  isOpen(): boolean;
  open(): void;
  close(): void;
  /** Called whenever it has been opened or closed, by whatever. */
  onToggled(listener: () => void): () => void;
}

/** A press on these has a use of its own. */
const FIELDS = "input, textarea, select, button";

/**
 * A sheet that floats over the score and is moved by its head. It is made closed, and keeps all that is in it while it
 * is. Its cross closes it, and so does Escape.
 */
export function makePanel(id: string, heading: string, ...content: HTMLElement[]): Panel {
  const title = element("span", { class: "panel-title" }, heading);
  const cross = element("button", { type: "button", class: "close-button", "aria-label": "Close" }, "×");
  const header = element("div", { class: "panel-header" }, title, cross);
  const panel = element(
    "div",
    { id, class: "panel", role: "region", "aria-label": heading },
    header,
    ...content,
  );
  const toggled = makeListeners(`[${id}] What goes with the panel failed:`);
  const isOpen = () => panel.isConnected && !panel.hidden;
  const show = (isShown: boolean) => {
    panel.hidden = !isShown;
    toggled.tell();
  };
  const close = () => show(false);
  cross.addEventListener("click", close);
  makeDraggable(panel, header);
  panel.hidden = true;
  document.body.append(panel);
  registerEscapeLayer({ id, tier: "panel", isActive: isOpen, dismiss: close });
  return {
    panel,
    title,
    isOpen,
    open: () => show(true),
    close,
    onToggled: toggled.add,
  };
}

/** Lets a floating element be moved by a part of it. It goes wherever it is drawn, also over the window's edge. */
export function makeDraggable(floating: HTMLElement, handle: HTMLElement = floating): void {
  handle.classList.add("panel-header--handle");
  handle.addEventListener("pointerdown", (press) => {
    if (press.target instanceof Element && press.target.closest(FIELDS)) return;
    followDrag(press, makeScope(), () => {
      standByLeftAndTop(floating);
      // Without transforms: these go along.
      const from = { x: floating.offsetLeft - press.clientX, y: floating.offsetTop - press.clientY };
      handle.style.cursor = "grabbing";
      return {
        move({ clientX, clientY }) {
          floating.style.left = `${from.x + clientX}px`;
          floating.style.top = `${from.y + clientY}px`;
        },
        end() {
          handle.style.cursor = "grab";
        },
      };
    });
  });
  // The focus stays in the field that it is in.
  handle.addEventListener("mousedown", (event) => {
    if (event.target instanceof Element && !event.target.closest(FIELDS)) event.preventDefault();
  });
}

/** Else it would be pulled wide between two sides. */
function standByLeftAndTop(floating: HTMLElement): void {
  const { left, top } = floating.getBoundingClientRect();
  const { style } = floating;
  const isSet = (side: string) => side !== "" && side !== "auto";
  if (isSet(style.right) && !isSet(style.left)) Object.assign(style, { left: `${left}px`, right: "auto" });
  if (isSet(style.bottom) && !isSet(style.top)) Object.assign(style, { top: `${top}px`, bottom: "auto" });
}
