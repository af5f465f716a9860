import { makeListeners } from "../core/listeners.ts";
import { element } from "./element.ts";
import { registerEscapeLayer } from "./escape.ts";
import { makeDraggable } from "./makeDraggable.ts";

export interface PanelLook {
  readonly id: string;
  readonly heading: string;
  /** "dark-panel" for what lies over the score for long, "vlm-popup" for an editor; left out, "panel". */
  readonly class?: string;
  readonly headClass?: string;
  /** Escape leaves it open, and what has been written in it. */
  readonly ignoresEscape?: true;
  /** Escape in one of its fields stays there: the letters of whoever goes on writing would be the score's keys. */
  readonly keepsFocus?: true;
  /** Stand at the right of the head, before the button that closes. */
  readonly tools?: readonly HTMLElement[];
}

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

export interface Place {
  readonly x: number;
  readonly y: number;
}

/** How far a panel stays from the window's edges when it opens, in px. */
const MARGIN = 20;

/** In the order in which they were opened. Escape closes the last one that lets it. */
const opened: Panel[] = [];
const ignoringEscape = new WeakSet<Panel>();
const closable = () => opened.findLast((panel) => !ignoringEscape.has(panel));

/** Moves notices to the head of the window on a phone, where an editor's buttons stand at its foot. */
function noteEditors(): void {
  const isEditor = ({ panel }: Panel) => !panel.classList.contains("dark-panel");
  document.body.classList.toggle("has-editor", opened.some(isEditor));
}

/**
 * A sheet that floats over the score and is moved by its head. It is made closed, and keeps all that is in it while it
 * is. Its cross closes it, and so does Escape.
 */
export function makePanel(look: PanelLook, ...content: readonly Node[]): Panel {
  const { id, heading, tools = [] } = look;
  const title = element("span", { id: `${id}-title`, class: "panel-title" }, heading);
  const cross = element(
    "button",
    { type: "button", class: "close-button", title: "Close", "aria-label": "Close" },
    "×",
  );
  const head = element("div", { class: look.headClass ?? "panel-header" }, title, ...tools, cross);
  const panel = element(
    "div",
    { id, class: look.class ?? "panel", role: "region", "aria-labelledby": title.id },
    head,
    ...content,
  );
  const toggled = makeListeners(`[${id}] What goes with the panel failed:`);
  const made: Panel = {
    panel,
    title,
    isOpen: () => opened.includes(made),
    open() {
      if (made.isOpen()) opened.splice(opened.indexOf(made), 1);
      opened.push(made);
      panel.hidden = false;
      // One that was moved may lie outside the window, or with its buttons below it.
      if (panel.style.left) placePanel(panel, panel.getBoundingClientRect());
      noteEditors();
      toggled.tell();
    },
    close() {
      if (!made.isOpen()) return;
      opened.splice(opened.indexOf(made), 1);
      panel.hidden = true;
      noteEditors();
      toggled.tell();
    },
    onToggled: toggled.add,
  };
  if (look.ignoresEscape) ignoringEscape.add(made);
  const keepsFocus = look.ignoresEscape || look.keepsFocus;
  cross.addEventListener("click", made.close);
  // It comes here from fields alone: the first one leaves the field, the next one closes.
  panel.addEventListener("keydown", ({ key, target, defaultPrevented }) => {
    if (key === "Escape" && !keepsFocus && !defaultPrevented && target instanceof HTMLElement) target.blur();
  });
  makeDraggable(panel, head, () => bringBack(panel));
  panel.hidden = true;
  document.body.append(panel);
  return made;
}

/** Opens a panel for one occasion, such as an editor: closed, it is gone. An earlier one of the same id closes first. */
export function openPanel(
  look: PanelLook & {
    /** Where its upper left corner is to be in the window, in px; it is moved to where all of it can be seen. */
    readonly place?: Place;
    /** Called when it has closed, however that was. */
    readonly onClose?: () => void;
  },
  ...content: readonly Node[]
): Panel {
  opened.find(({ panel }) => panel.id === look.id)?.close();
  const made = makePanel(look, ...content);
  const { panel } = made;
  panel.setAttribute("role", "dialog");
  made.open();
  // One that grows comes back into the window.
  const sizes = new ResizeObserver(() => placePanel(panel, panel.getBoundingClientRect()));
  if (look.place) {
    placePanel(panel, look.place);
    sizes.observe(panel);
  }
  made.onToggled(() => {
    sizes.disconnect();
    panel.remove();
    look.onClose?.();
  });
  return made;
}

/** Brings a panel back that was let go below the edge of a phone: its buttons would be out of reach, and its head. */
export function bringBack(panel: HTMLElement): void {
  placePanel(panel, panel.getBoundingClientRect(), 0);
}

/** Puts it as near to a place as the window lets it. */
function placePanel(panel: HTMLElement, { x, y }: Place, margin = MARGIN): void {
  const { left, top, width, height } = panel.getBoundingClientRect();
  const within = (at: number, room: number) => Math.max(margin, Math.min(at, room - margin));
  // A style sheet may shift it from where it stands.
  panel.style.left = `${panel.offsetLeft - left + within(x, innerWidth - width)}px`;
  panel.style.top = `${panel.offsetTop - top + within(y, innerHeight - height)}px`;
}

registerEscapeLayer({
  id: "panels",
  tier: "panel",
  isActive: () => closable() !== undefined,
  dismiss: () => closable()?.close(),
});
