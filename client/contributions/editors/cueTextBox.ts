import { element } from "../../ui/element.ts";

/** What the text is: made by the controls, written by hand in place of that, or all that counts. */
type TextState = "auto" | "edited" | "DSL only";

export interface CueTextBox {
  readonly area: HTMLTextAreaElement;
  /** Tells the state. */
  readonly badge: HTMLElement;
  /** A control has been touched: the text follows it, and what was written by hand goes. */
  follow(): void;
  /** Shows the text anew, unless it was written by hand. */
  refresh(): void;
  /** From now on the text alone counts, or the controls again. */
  countAlone(isAlone: boolean): void;
  /** What was written by hand; null while the text is what follows from the controls. */
  override(): string | null;
}

interface CueTextOptions {
  readonly override?: string | null | undefined;
  readonly isAlone?: boolean | undefined;
  /** Stands there while there is no text. */
  readonly placeholder: string;
}

/** Shows the cue that an editor's controls make, and lets a performer write another one. */
export function makeCueTextBox(
  generate: () => string,
  { override, isAlone = false, placeholder }: CueTextOptions,
): CueTextBox {
  const badge = element("span", { class: "cue-text-badge" });
  const area = element("textarea", {
    rows: "3",
    class: "cue-text",
    spellcheck: "false",
    "aria-label": "DSL Expression",
    placeholder,
  });
  let state: TextState;
  const mark = (next: TextState) => {
    state = next;
    badge.textContent = next;
    badge.dataset["state"] = next;
  };
  const refresh = () => {
    if (state === "auto") area.value = generate();
  };
  area.addEventListener("input", () => {
    if (state !== "DSL only") mark(area.value.trim() === generate().trim() ? "auto" : "edited");
  });
  area.value = override ?? "";
  mark(override ? (isAlone ? "DSL only" : "edited") : "auto");
  refresh();
  return {
    area,
    badge,
    follow() {
      if (state === "DSL only") return;
      mark("auto");
      refresh();
    },
    refresh,
    countAlone(isNow) {
      mark(isNow ? "DSL only" : "auto");
      refresh();
    },
    override: () => (state !== "auto" && area.value.trim()) || null,
  };
}
