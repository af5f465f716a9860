import type { Scope } from "../core/scope.ts";
import { element } from "./element.ts";

export interface Choice {
  readonly value: string;
  readonly text: string;
}

export interface CustomSelect {
  /** A choice that somebody makes bubbles from it as "change" and "input". */
  readonly box: HTMLElement;
  /** What the page itself chooses is told to nobody. */
  value: string;
}

/**
 * A list to choose from that the page itself draws: where the page is inverted, tablets put the browser's own in
 * another place.
 */
export function createCustomSelect(choices: readonly Choice[], initial: string, scope: Scope): CustomSelect {
  let value = initial;
  const shown = element("span", { class: "vlm-custom-select-text" });
  const display = element("button", { type: "button", class: "vlm-custom-select-display" }, shown);
  const list = element(
    "div",
    { class: "vlm-custom-select-dropdown", role: "listbox", hidden: true },
    ...choices.map((choice) => {
      const option = element(
        "button",
        { type: "button", class: "vlm-custom-select-option", role: "option", "data-value": choice.value },
        choice.text,
      );
      option.addEventListener("click", () => choose(choice.value));
      return option;
    }),
  );
  const box = element("div", { class: "vlm-custom-select" }, display, list);

  const toggle = (isOpen: boolean) => {
    list.hidden = !isOpen;
    display.setAttribute("aria-expanded", String(isOpen));
    if (isOpen) list.scrollIntoView({ block: "nearest" });
  };
  const show = () => {
    shown.textContent = choices.find((choice) => choice.value === value)?.text ?? "";
    for (const option of list.children) {
      option.setAttribute("aria-selected", String(option.getAttribute("data-value") === value));
    }
  };
  const choose = (next: string) => {
    toggle(false);
    if (next === value) return;
    value = next;
    show();
    for (const type of ["change", "input"]) box.dispatchEvent(new Event(type, { bubbles: true }));
  };
  display.addEventListener("click", () => toggle(list.hidden !== false));
  // Also as another one is opened.
  addEventListener(
    "click",
    ({ target }) => {
      if (!(target instanceof Node && box.contains(target))) toggle(false);
    },
    { capture: true, signal: scope.signal },
  );
  toggle(false);
  show();
  return {
    box,
    get value() {
      return value;
    },
    set value(next) {
      value = next;
      show();
    },
  };
}
