import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";

/** The curves that performers choose from; cues can name any. */
const EASES = [
  "linear",
  "easeInOutSine",
  "easeInSine",
  "easeOutSine",
  "easeInOutQuad",
  "easeInOutCubic",
  "easeInOutExpo",
  "easeOutBack",
  "easeOutElastic",
  "easeOutBounce",
] as const;

const INVALID_MS = 500;

export function easeSelect(label: string, chosen = "easeInOutSine", id?: string): HTMLSelectElement {
  const known: readonly string[] = EASES;
  const names = known.includes(chosen) ? known : [...known, chosen];
  const select = element("select", { id, "aria-label": label }, ...names.map((name) => option(name, name)));
  select.value = chosen;
  return select;
}

export function option(value: string, text: string): HTMLOptionElement {
  return element("option", { value }, text);
}

export function smallButton(sign: string, title: string, run: () => void, look = ""): HTMLButtonElement {
  return button(sign, run, { class: `icon-button ${look}`.trim(), title, "aria-label": title });
}

/** A field under its name. */
export function labelled(label: string, field: HTMLElement): HTMLElement {
  return element("label", { class: "preset-field" }, label, field);
}

export function secondsField(id: string, value: string, step = "0.1"): HTMLInputElement {
  return element("input", { id, type: "number", min: "0", step, value });
}

/** The trimmed text of a field that has to be filled in; marked for a moment when it is not. */
export function required(field: HTMLInputElement | HTMLSelectElement): string | null {
  const text = field.value.trim();
  if (text !== "") return text;
  field.classList.add("controlxy-input-error");
  setTimeout(() => field.classList.remove("controlxy-input-error"), INVALID_MS);
  return null;
}

/** A name and the button that keeps something under it; Enter does the same. */
export function nameRow(
  { nameId, buttonId, hint, action }: { nameId: string; buttonId: string; hint: string; action: string },
  keep: (name: string) => void,
) {
  const field = element("input", {
    id: nameId,
    type: "text",
    placeholder: hint,
    "aria-label": hint,
    autocomplete: "off",
  });
  const run = () => {
    const name = required(field);
    if (name !== null) keep(name);
  };
  field.addEventListener("keydown", (event) => {
    if (event.key === "Enter") run();
  });
  const save = button(action, run, { id: buttonId, class: "button button--primary" });
  return { field, row: element("div", { class: "preset-row" }, field, save) };
}

/** One line for each name, or words for none, if there are any. */
export function fillList(
  list: HTMLElement,
  names: readonly string[],
  nothing: string,
  makeEntry: (name: string) => HTMLElement,
): void {
  const empty = nothing ? [element("p", { class: "controlxy-empty" }, nothing)] : [];
  list.replaceChildren(...(names.length > 0 ? names.map(makeEntry) : empty));
}
