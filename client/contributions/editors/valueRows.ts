import { element } from "../../ui/element.ts";

/** Several values of one kind, one below the other. Rows can be added, and taken away but for the last. */
export interface ValueRows {
  readonly rows: HTMLElement;
  readonly adder: HTMLButtonElement;
  /** From the top, also the empty ones. */
  read(): string[];
  /** One value is all there can be, or as many as there are. */
  allowMany(areMany: boolean): void;
}

interface ValueRowsOptions {
  readonly values: readonly string[];
  /** Of their fields. */
  readonly attributes: Readonly<Record<string, string>>;
  /** Its text, and what stands in the row that it adds. */
  readonly adder: readonly [text: string, value: string];
}

/** Each change, also of their number, is an "input" event on the rows. */
export function valueRows({ values, attributes, adder: [text, added] }: ValueRowsOptions): ValueRows {
  const rows = element("div", { class: "value-rows" });
  const tell = () => rows.dispatchEvent(new Event("input", { bubbles: true }));
  const fields = () => [...rows.querySelectorAll("input")];

  function add(value: string): void {
    const field = element("input", { autocomplete: "off", ...attributes });
    field.value = value;
    const remover = element("button", { type: "button", class: "icon-button", "aria-label": "Remove" }, "−");
    const row = element("div", { class: "value-row" }, field, remover);
    remover.addEventListener("click", () => {
      row.remove();
      tell();
    });
    rows.append(row);
  }

  const adder = element("button", { type: "button", class: "button button--small" }, text);
  adder.addEventListener("click", () => {
    add(added);
    tell();
  });
  for (const value of values) add(value);
  return {
    rows,
    adder,
    read: () => fields().map(({ value }) => value.trim()),
    allowMany(areMany) {
      adder.hidden = !areMany;
      if (!areMany) while (rows.childElementCount > 1) rows.lastElementChild?.remove();
    },
  };
}
