import { dropDownOption, makeDropDown, tellChange } from "./dropDown.ts";

export interface Choice<Value extends string = string> {
  readonly value: Value;
  readonly text: string;
}

export interface CustomSelect<Value extends string = string> {
  /** A choice that somebody makes bubbles from it as "change" and "input". */
  readonly box: HTMLElement;
  readonly button: HTMLButtonElement;
  /** Setting it tells nobody. */
  value: Value;
}

/** One of several choices. A value that none of them has is kept, and shows as nothing. */
export function createCustomSelect<Value extends string>(
  choices: readonly Choice<Value>[],
  initial: Value,
): CustomSelect<Value> {
  const kind = "vlm-custom-select";
  const { holder, button, close } = makeDropDown(kind, () =>
    choices.map(({ value, text }) =>
      dropDownOption(kind, { isChosen: value === chosen, pick: () => pick(value) }, text),
    ),
  );
  let chosen = initial;
  const show = () => {
    button.textContent = choices.find(({ value }) => value === chosen)?.text ?? "";
  };
  function pick(value: Value): void {
    close();
    if (value === chosen) return;
    chosen = value;
    show();
    tellChange(button);
  }
  show();
  return {
    box: holder,
    button,
    get value() {
      return chosen;
    },
    set value(next) {
      chosen = next;
      show();
    },
  };
}
