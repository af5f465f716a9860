import type { StoredPreferences } from "../../../common/preferences/preferences.ts";
import { reasonOf } from "../../core/askServer.ts";
import { publish } from "../../core/pageGlobals.ts";
import { readPreferencesFile } from "../../files/preferencesFile.ts";
import { reopenWhenFree } from "../../projects/saved/reopenScore.ts";
import { saveLayerFilterFromForm, takeBackLayerFilter } from "../../score/layerFilter.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { messageLine } from "../../ui/dialogCard.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { makeDraggable } from "../../ui/makeDraggable.ts";
import { bringBack } from "../../ui/panel.ts";
import type { EditedPreferences } from "./preferencesForm.ts";

/** Long enough for the room to hear what has changed. */
const REOPEN_MS = 150;

const byId = (id: string) => document.getElementById(id);
const message = messageLine("preferences-save-status");

let isWired = false;
let releaseFocus: (() => void) | null = null;
/** Reads the form; null until it is filled. */
let readForm: (() => EditedPreferences) | null = null;

/** Shows the open project's settings, read anew, and lets a performer change them. */
export async function openPreferencesDialog(): Promise<void> {
  const dialog = byId("preferences-dialog");
  const last = byId("preferences-form");
  if (!dialog || !last) {
    console.error("[Preferences] Dialog or form element not found");
    return;
  }
  wire(dialog);
  hidePreferencesDialog();
  // One that nobody listens to yet.
  const form = document.createElement("form");
  form.id = last.id;
  last.replaceWith(form);
  form.append(project.currentProject ? "Loading..." : "No project loaded.");
  message.say("");
  byId("preferences-overlay")?.classList.add("visible");
  dialog.classList.add("visible");
  releaseFocus = holdFocus(dialog, hidePreferencesDialog);
  if (!project.currentProject) return;
  try {
    const [{ buildPreferencesForm }, stored] = await Promise.all([import("./preferencesForm.ts"), read()]);
    const isStillOpen = form.isConnected && dialog.classList.contains("visible");
    if (isStillOpen) readForm = buildPreferencesForm(form, stored);
  } catch (error) {
    console.error("[Preferences] Failed to load:", error);
    form.replaceChildren(`Failed to load preferences: ${reasonOf(error)}`);
  }
}

/** Closes it, and what was changed and not saved is forgotten. */
function hidePreferencesDialog(): void {
  if (!releaseFocus) return;
  if (readForm) takeBackLayerFilter();
  readForm = null;
  releaseFocus();
  releaseFocus = null;
  byId("preferences-overlay")?.classList.remove("visible");
  const dialog = byId("preferences-dialog");
  dialog?.classList.remove("visible");
  // It opens again in the middle.
  if (dialog) Object.assign(dialog.style, { left: "", top: "" });
}

/** A file that cannot be read now is shown as it was when the project was opened. */
async function read(): Promise<StoredPreferences> {
  try {
    return (await readPreferencesFile()) ?? {};
  } catch (error) {
    console.warn("[Preferences] Could not load existing preferences, using defaults", error);
    return project.velmoraPrefs;
  }
}

function wire(dialog: HTMLElement): void {
  if (isWired) return;
  isWired = true;
  makeDraggable(dialog, byId("preferences-header") ?? dialog, () => bringBack(dialog));
  for (const id of ["preferences-close", "preferences-overlay"]) {
    byId(id)?.addEventListener("click", hidePreferencesDialog);
  }
  const button = byId("preferences-save");
  button?.after(message.line);
  button?.addEventListener("click", () => void save(button));
}

async function save(button: HTMLElement): Promise<void> {
  const form = byId("preferences-form");
  if (!readForm || !(form instanceof HTMLFormElement) || button.classList.contains("saving")) return;
  const say = (text: string, isSaving: boolean) => {
    button.textContent = text;
    button.classList.toggle("saving", isSaving);
  };
  say("Saving...", true);
  message.say("");
  const edited = readForm();
  try {
    const { savePreferences } = await import("./savePreferences.ts");
    await savePreferences(edited);
    saveLayerFilterFromForm(form, project.currentProject ?? "");
    readForm = null;
    say("Save", false);
    hidePreferencesDialog();
    // Much of it, such as the direction of the score, counts from when that is opened.
    setTimeout(reopenWhenFree, REOPEN_MS);
  } catch (error) {
    console.error("[Preferences] Save error:", error);
    message.say(`Save failed: ${reasonOf(error, "Save failed")}`, "bad");
    say("Save", false);
  }
}

onProject("opening", hidePreferencesDialog);
publish({ openPreferencesDialog, hidePreferencesDialog });
