import { parseCueToAST } from "../../../parser/parseCue.ts";
import { messageLine } from "../../../ui/dialogCard.ts";
import { element } from "../../../ui/element.ts";
import type { Panel } from "../../../ui/panel.ts";
import { dialogButton } from "../../editors/dialogButton.ts";
import { openEditor } from "../../editors/editorPanel.ts";
import { triggerConfigToDSL } from "../../triggers/triggerConfigToDSL.ts";
import { makeObjectForm, type ObjectDraft, type WrittenObject } from "./objectForm.ts";

export interface ObjectEditorOptions {
  /** Of the object; its sounds are named by it. */
  readonly id: string;
  /** In the window, in px. */
  readonly place: { readonly x: number; readonly y: number };
  readonly draft: ObjectDraft;
  save(written: WrittenObject): void;
  remove(): void;
  /** However it was closed. */
  close(isByEscape: boolean): void;
}

/** The form in which a performer says what an audio object plays, how it shows, and for whom it sounds. */
export function openObjectEditor({ id, place, draft, save, remove, close }: ObjectEditorOptions): Panel {
  const form = makeObjectForm(id, draft);
  const { line, say } = messageLine("audio-object-message");

  function trySave(): void {
    const written = form.read();
    const missing = whatIsMissing(id, written);
    if (missing) {
      say(missing, "bad");
      form.source.browser.focus();
      return;
    }
    save(written);
    panel.close();
  }

  const deleteButton = dialogButton("Delete", "danger", () => {
    remove();
    panel.close();
  });
  // A new one is not there yet.
  deleteButton.hidden = draft.trigger === null;
  const panel = openEditor(
    {
      heading: "Audio Object",
      class: "vlm-popup vlm-audio-editor",
      place,
      read: form.read,
      onClose: close,
    },
    form.body,
    element(
      "div",
      { class: "vlm-dialog-actions" },
      line,
      dialogButton("Cancel", "ghost", () => panel.close()),
      deleteButton,
      dialogButton("Save", "primary", trySave),
    ),
  );
  // A field would bring a tablet's keyboard over the score.
  form.source.browser.focus();
  return panel;
}

/** Why nothing would sound; empty when all is well. */
function whatIsMissing(id: string, { trigger }: WrittenObject): string {
  const text = trigger.dslOverride ?? triggerConfigToDSL({ id, trigger });
  if (!text) return "Choose a sound first.";
  try {
    return parseCueToAST(text) ? "" : "The DSL expression is empty.";
  } catch {
    return `This cannot be read: ${text}`;
  }
}
