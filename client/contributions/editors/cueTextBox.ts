import { element } from "../../ui/element.ts";

export interface CueTextBox {
  readonly section: HTMLElement;
  /** A control has been touched: the text follows it, and what was written by hand goes. */
  follow(): void;
  /** Shows the text anew, unless it was written by hand. */
  refresh(): void;
  /** What was written by hand; null while the text is what follows from the controls. */
  override(): string | null;
}

/** Shows the cue that an editor's controls make, and lets a performer write another one. */
export function makeCueTextBox(generate: () => string, override: string | null | undefined): CueTextBox {
  let isEdited = Boolean(override);
  const badge = element("span", { class: "cue-text-badge" });
  const area = element("textarea", {
    ...{ rows: "3", class: "cue-text", spellcheck: "false", "aria-label": "DSL Expression" },
    placeholder: "Enable trigger and set source to see DSL...",
  });
  const mark = (edited: boolean) => {
    isEdited = edited;
    badge.textContent = edited ? "edited" : "auto";
    badge.dataset.state = badge.textContent;
  };
  const refresh = () => {
    if (!isEdited) area.value = generate();
  };
  area.addEventListener("input", () => mark(area.value.trim() !== generate().trim()));
  area.value = override ?? "";
  mark(isEdited);
  refresh();
  return {
    section: element(
      "div",
      { class: "cue-text-section" },
      element("div", { class: "vlm-dialog-row" }, element("strong", {}, "DSL Expression"), badge),
      area,
      element(
        "div",
        { class: "vlm-dialog-hint" },
        "Edit to add params like pin:30 -- changes override auto-generation",
      ),
    ),
    follow() {
      mark(false);
      refresh();
    },
    refresh,
    override: () => (isEdited && area.value.trim()) || null,
  };
}
