import { element } from "../ui/element.ts";

/** The players that cues and sounds can be meant for, as the composer lists them among the preferences. */
export function buildClientNamesSection(names: readonly string[]): HTMLElement {
  return element(
    "div",
    {},
    element(
      "p",
      { class: "vlm-dialog-hint" },
      "Players that cues and sounds can be meant for, also while they are not connected.",
    ),
    element("div", { class: "client-names" }, ...names.map(nameRow)),
    element("button", { type: "button", class: "button", "data-client-names": "add" }, "Add a name"),
  );
}

export function wireClientNamesUI(form: HTMLFormElement): void {
  form.addEventListener("click", ({ target }) => {
    const pressed = target instanceof Element ? target.closest<HTMLElement>("[data-client-names]") : null;
    if (pressed?.dataset.clientNames === "remove") pressed.parentElement?.remove();
    if (pressed?.dataset.clientNames !== "add") return;
    const row = nameRow("");
    form.querySelector(".client-names")?.append(row);
    row.querySelector("input")?.focus();
  });
}

/** The names as they stand in the form; null when it shows none to edit. */
export function saveClientNamesFromForm(form: HTMLFormElement): string[] | null {
  if (!form.querySelector(".client-names")) return null;
  const names = [...form.querySelectorAll<HTMLInputElement>(".client-names input")];
  return [...new Set(names.map(({ value }) => value.trim()).filter(Boolean))];
}

function nameRow(name: string): HTMLElement {
  const label = "Name of a player";
  return element(
    "div",
    { class: "dialog-row" },
    element("input", {
      class: "field",
      type: "text",
      value: name,
      "aria-label": label,
      autocomplete: "off",
      // The room takes none that is longer.
      maxlength: "200",
    }),
    element(
      "button",
      {
        type: "button",
        class: "close-button",
        title: "Remove",
        "aria-label": "Remove",
        "data-client-names": "remove",
      },
      "×",
    ),
  );
}
