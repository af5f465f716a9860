import { element } from "./element.ts";
import { registerEscapeLayer } from "./escape.ts";

/**
 * A button that shows what is chosen, with a list that opens under it. Browsers lay lists of their own over the page:
 * dark mode does not reach those, and phones fill the screen with them.
 */
export interface DropDown {
  readonly holder: HTMLElement;
  readonly button: HTMLButtonElement;
  /** Makes the options of an open list anew. */
  refresh(): void;
  close(): void;
}

let openList: { readonly list: HTMLElement; close(): void } | null = null;

/** Whether a list is open. One that has gone with its dialog counts no longer. */
export const isListOpen = (): boolean => openList?.list.isConnected === true;

/** `name` begins the classes of its parts. The options are made each time that the list opens. */
export function makeDropDown(name: string, options: () => readonly Node[]): DropDown {
  const button = element("button", {
    type: "button",
    class: `${name}-display`,
    "aria-haspopup": "listbox",
    "aria-expanded": "false",
  });
  const list = element("div", { class: `${name}-dropdown`, role: "listbox", hidden: true });
  const holder = element("div", { class: name }, button, list);
  const refresh = () => list.replaceChildren(...options());

  function close(): void {
    if (list.hidden) return;
    openList = null;
    removeEventListener("click", closeFromOutside, { capture: true });
    if (list.contains(document.activeElement)) button.focus();
    list.hidden = true;
    button.setAttribute("aria-expanded", "false");
  }

  function closeFromOutside({ target }: Event): void {
    if (!(target instanceof Node && holder.contains(target))) close();
  }

  function open(): void {
    openList?.close();
    openList = { list, close };
    refresh();
    list.hidden = false;
    button.setAttribute("aria-expanded", "true");
    list.scrollIntoView({ block: "nearest" });
    addEventListener("click", closeFromOutside, { capture: true });
  }

  button.addEventListener("click", () => (list.hidden ? open() : close()));
  // In a label, a click beside the options would otherwise press the button.
  list.addEventListener("click", (event) => event.preventDefault());
  holder.addEventListener("keydown", (event) => {
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    if (list.hidden && !button.disabled) open();
    focusNext([...list.querySelectorAll("button")], event.key === "ArrowDown" ? 1 : -1);
  });
  registerEscapeLayer({
    id: "drop-down",
    tier: "popup",
    isActive: isListOpen,
    dismiss: () => openList?.close(),
  });
  return { holder, button, refresh, close };
}

export function dropDownOption(
  name: string,
  { isChosen, pick }: { readonly isChosen: boolean; pick(): void },
  ...content: (Node | string)[]
): HTMLButtonElement {
  const option = element(
    "button",
    { type: "button", class: `${name}-option`, role: "option", "aria-selected": String(isChosen) },
    ...content,
  );
  option.addEventListener("click", pick);
  return option;
}

/** Tells that the value of a control has changed, by the same events as the browser's own controls. */
export function tellChange(control: HTMLElement): void {
  for (const type of ["change", "input"]) control.dispatchEvent(new Event(type, { bubbles: true }));
}

function focusNext(options: readonly HTMLElement[], step: 1 | -1): void {
  const focused = options.findIndex((option) => option.matches(":focus"));
  const chosen = options.findIndex((option) => option.getAttribute("aria-selected") === "true");
  const next = focused < 0 ? Math.max(0, chosen) : focused + step;
  options[(next + options.length) % options.length]?.focus();
}
