/*
 * Sends a sound to the server and, when its name is taken, asks whether to overwrite, rename or
 * give up. Each answer yields either another attempt for the loop or null, which ends it. The
 * outcome is reported through `say`, and errors are caught here, so the caller gets no rejection
 * from a failed upload.
 */
import { reasonOf } from "../../core/askServer.ts";
import { project } from "../../state/project.ts";
import { button, type Say } from "../../ui/dialogCard.ts";
import { askInDialog } from "../../ui/dialogQuestion.ts";
import { element } from "../../ui/element.ts";
import { isStored, sendAudioFile } from "../sendAudioFile.ts";
import { splitName } from "./fileTexts.ts";

/** Brings a file from this device into the project's folder of sounds, or one in it. Nothing is replaced unasked. */
export async function handleAudioUpload(
  file: File,
  fill: (path: string) => void,
  say: Say,
  folder?: string,
): Promise<void> {
  const name = project.currentProject ?? "";
  // The first attempt never overwrites; null means that the user gave up.
  let next: { readonly file: File; readonly overwrites: boolean } | null = { file, overwrites: false };
  try {
    while (next) {
      say("Uploading…");
      const sent: { readonly file: File; readonly overwrites: boolean } = next;
      const answer = await sendAudioFile(name, sent.file, {
        overwrites: sent.overwrites,
        ...(folder && { folder }),
      });
      const { path, exists, error, status } = answer;
      if (isStored(answer) && path) {
        fill(path);
        say(`uploaded: ${path}`, "good");
        return;
      }
      // Only a 409 that also reports an existing file leads to a question; other failures end the
      // loop through the catch below.
      if (status !== 409 || !exists) throw new Error(error || `HTTP ${status}`);
      next = await resolveConflict(sent.file, path ?? sent.file.name);
    }
    // Reached only by cancelling, since success returns and failure throws.
    say("Upload cancelled");
  } catch (error) {
    console.warn("[audio] The upload failed:", error);
    say(`Upload failed: ${reasonOf(error)}`, "bad");
  }
}

/**
 * Overwriting sends the same file again with the flag set. Renaming wraps the same bytes in a new
 * `File` without the flag, so if the new name is taken too, the question comes again.
 */
async function resolveConflict(file: File, path: string) {
  const answer = await showUploadConflictDialog(file.name, path);
  if (answer === "overwrite") return { file, overwrites: true };
  const name = answer === "rename" ? await showRenameDialog(file.name) : null;
  return name ? { file: new File([file], name, { type: file.type }), overwrites: false } : null;
}

function showUploadConflictDialog(name: string, path: string): Promise<"overwrite" | "rename" | null> {
  return askInDialog("audio-conflict", "file already exists", (choose) => [
    element(
      "p",
      { class: "vlm-dialog-hint" },
      element("code", {}, name),
      " already exists at:",
      element("br"),
      element("code", {}, path),
    ),
    element(
      "div",
      { class: "dialog-footer" },
      button("Cancel", () => choose(null)),
      button("Rename", () => choose("rename"), { class: "button button--primary" }),
      button("Overwrite", () => choose("overwrite"), { class: "button button--danger" }),
    ),
  ]);
}

/** The new name with the old ending; null when there is no other. */
function showRenameDialog(original: string): Promise<string | null> {
  // The ending is shown beside the field rather than in it: for "kick.wav", typing "kick2" gives
  // "kick2.wav".
  const [base, ending] = splitName(original);
  const field = element("input", { type: "text", class: "field", "aria-label": "New name", value: base });
  const answer = askInDialog<string>("audio-rename", "Rename File", (choose) => {
    const form = element(
      "form",
      { class: "dialog-form" },
      element("div", { class: "dialog-row" }, field, element("span", { class: "vlm-dialog-hint" }, ending)),
      element(
        "div",
        { class: "dialog-footer" },
        button("Cancel", () => choose(null)),
        element("button", { type: "submit", class: "button button--primary" }, "Rename"),
      ),
    );
    form.addEventListener("submit", (event) => {
      // Without this the browser would submit the form itself and leave the page.
      event.preventDefault();
      const name = field.value.trim();
      // An empty or unchanged name counts as cancelling, and so ends the upload.
      choose(name && name !== base ? name + ending : null);
    });
    return [form];
  });
  // The dialog's promise is not awaited before this, so the field is focused and its text selected
  // while the question is still open.
  field.focus();
  field.select();
  return answer;
}
