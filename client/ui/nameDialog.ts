import { reasonOf } from "../core/askServer.ts";
import { button, messageLine, openDialogCard } from "./dialogCard.ts";
import { element } from "./element.ts";

export interface NameDialog {
  readonly input: HTMLInputElement;
  /** Shows why something failed, under the name. */
  complain(error: unknown): void;
}

interface NameQuestion {
  readonly heading: string;
  readonly label: string;
  /** The name that is proposed. */
  readonly name?: string;
  /** On the button. */
  readonly action?: string;
  create(name: string): Promise<void>;
}

/** Asks for the name of something new. The dialog closes once that is made; else it says why it was not. */
export function openNameDialog(
  id: string,
  { heading, label, name = "", action = "Create", create }: NameQuestion,
): NameDialog {
  const { line, say } = messageLine(`${id}-message`);
  const complain = (error: unknown) => say(reasonOf(error), "bad");
  const input = element("input", {
    id: `${id}-name`,
    class: "field",
    type: "text",
    placeholder: label,
    "aria-label": label,
    autocomplete: "off",
    value: name,
  });
  const form = element(
    "form",
    { class: "dialog-form" },
    input,
    line,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close()),
      element("button", { type: "submit", class: "button button--primary" }, action),
    ),
  );
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    create(input.value.trim()).then(() => dialog.close(), complain);
  });
  const dialog = openDialogCard(`velmora-${id}`, heading, form);
  input.focus();
  input.select();
  return { input, complain };
}
