/*
 * Builds and opens the form in which performers change their name and colour. The text field holds
 * the name that will be saved; the choice of roles merely writes into it, and typing takes that
 * choice back. Submitting hands the trimmed name and the picked colour to changeIdentity and
 * closes the dialog, while Cancel closes it and changes nothing.
 */
import { identity, ownColor } from "../../state/identity.ts";
import { createColorPicker } from "../../ui/colorPicker.ts";
import { createCustomSelect } from "../../ui/customSelect.ts";
import { button, openDialogCard } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import { changeIdentity } from "./ownIdentity.ts";

/** The room refuses longer ones. */
const LONGEST_NAME = 200;

/** Lets performers say who they are: one of the parts of the score, or any name, and a colour. */
export function openClientEditModal(): void {
  const name = element("input", {
    id: "client-name-input",
    type: "text",
    value: identity.localClientName ?? "",
    placeholder: "Enter your name…",
    autocomplete: "off",
    maxlength: String(LONGEST_NAME),
  });
  const colors = createColorPicker({ currentColor: ownColor(), showCustom: false });
  colors.picker.id = "client-color-grid";
  const form = element(
    "form",
    { class: "dialog-form" },
    ...roleChoice(name),
    element("label", { class: "client-field" }, "Display Name", name),
    colors.picker,
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => dialog.close(), { id: "client-edit-cancel" }),
      element(
        "button",
        { id: "client-edit-save", type: "submit", class: "vlm-dialog-btn vlm-dialog-btn--success" },
        "Save",
      ),
    ),
  );
  form.addEventListener("submit", (event) => {
    // Otherwise the browser would submit the form itself and load the page again.
    event.preventDefault();
    // A name of nothing but spaces arrives empty, and then changeIdentity keeps the old name and
    // changes the colour alone.
    changeIdentity(name.value.trim(), colors.getColor());
    dialog.close();
  });
  // The handlers above name `dialog` before this line, which works because they run after it.
  const dialog = openDialogCard("client-edit-backdrop", "Edit Your Identity", form);
  dialog.card.id = "client-edit-modal";
  name.focus();
  name.select();
}

/** Only where the project names its parts. */
function roleChoice(name: HTMLInputElement): HTMLElement[] {
  const { savedClientNames } = identity;
  if (savedClientNames.length === 0) return [];
  const none = { value: "", text: "-- Select a role --" };
  // Starts at the role that equals the present name, or at the empty entry for a name of one's
  // own.
  const roles = createCustomSelect(
    [none, ...savedClientNames.map((role) => ({ value: role, text: role }))],
    savedClientNames.find((role) => role === name.value) ?? "",
  );
  roles.box.id = "client-name-select";
  // Going back to the empty entry leaves the text as it stands.
  roles.box.addEventListener("change", () => {
    if (roles.value) name.value = roles.value;
  });
  // Setting `value` from code fires no input event, so the role just chosen above is not cleared
  // again by this.
  name.addEventListener("input", () => {
    roles.value = "";
  });
  return [
    element("div", { class: "client-field" }, "Select Role", roles.box),
    element("p", { class: "vlm-dialog-hint" }, "— or enter custom name —"),
  ];
}
