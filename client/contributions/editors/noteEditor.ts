/*
 * Puts together the form for one note and hands the result to its caller. The draft fills the
 * fields, `read` turns them back into a draft, and the panel uses that same `read` to tell whether
 * something has changed. Nothing is written to the draft that came in, so closing without Save
 * leaves the note as it was.
 */
import { element } from "../../ui/element.ts";
import type { Panel } from "../../ui/panel.ts";
import type { TriggerConfig } from "../triggers/triggerConfig.ts";
import { dialogButton } from "./dialogButton.ts";
import { openEditor } from "./editorPanel.ts";
import { checkField, choiceField, numberField, showWhile } from "./fields.ts";
import { makeTriggerForm } from "./triggerForm.ts";

const FONT_SIZE = 12;

export interface NoteDraft {
  readonly text: string;
  readonly scope: "local" | "shared";
  readonly fontSize: number;
  /** Null for a note that makes no sound. */
  readonly trigger: TriggerConfig | null;
}

export interface NoteEditorOptions {
  /** Of the note; its cue is named by it. */
  readonly id: string;
  /** In the window, in px. */
  readonly place: { readonly x: number; readonly y: number };
  readonly draft: NoteDraft;
  save(draft: NoteDraft): void;
  /** Left out for a note that is not there yet. */
  remove?(): void;
  /** However it was closed. */
  close(isByEscape: boolean): void;
}

/** The form in which a performer writes a note, and says what sounds with it. */
export function openNoteEditor({ id, place, draft, save, remove, close }: NoteEditorOptions): Panel {
  const text = element("textarea", {
    rows: "3",
    class: "note-text",
    placeholder: "Annotation…",
    "aria-label": "Annotation",
  });
  text.value = draft.text;
  const range = { min: 8, max: 32, step: 1 };
  const fontSize = numberField("Font size", range, draft.fontSize, FONT_SIZE);
  const sounds = checkField("🔊 Executable (Audio Trigger)", draft.trigger !== null, "vlm-exec-chk");
  const scope = choiceField(
    "Scope:",
    { local: "🔒 Local (only me)", shared: "🌐 Shared (all performers)" },
    draft.scope,
  );
  const trigger = makeTriggerForm(draft.trigger, id);
  const form = element("div", {}, ...trigger.parts);
  showWhile(sounds.read, sounds.control, form);
  // Brings the cue up to date whenever the sound is switched on or off, unless its text was
  // written by hand.
  sounds.control.addEventListener("change", trigger.refresh);

  // The action runs before the panel closes, so Save still reads a form that is open. These
  // buttons close the panel directly: Cancel asks nothing, and `close` hears false for Escape.
  const button = (name: string, kind: "ghost" | "danger" | "primary", run: () => void) =>
    dialogButton(name, kind, () => {
      run();
      panel.close();
    });
  // With the box unticked the trigger is null, whatever its hidden form holds. The size becomes a
  // whole number: 12.4 is saved as 12.
  const read = (): NoteDraft => ({
    text: text.value.trim(),
    scope: scope.read(),
    fontSize: Math.round(fontSize.read()),
    trigger: sounds.read() ? trigger.read() : null,
  });
  const deleteButton = button("Delete", "danger", () => remove?.());
  deleteButton.hidden = !remove;
  // The panel calls `read` at once to remember the starting state, so the fields have to exist and
  // be filled by now.
  const panel = openEditor(
    { heading: "Annotation", class: "vlm-popup vlm-anno-editor", place, read, onClose: close },
    element(
      "div",
      { class: "editor-body" },
      text,
      fontSize.row,
      element("div", { class: "vlm-dialog-section--info" }, sounds.row, form),
      scope.row,
    ),
    element(
      "div",
      { class: "vlm-dialog-actions" },
      button("Cancel", "ghost", () => {}),
      deleteButton,
      button("Save", "primary", () => save(read())),
    ),
  );
  text.focus();
  return panel;
}
