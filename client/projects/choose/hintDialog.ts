/*
 * Shows a dialog that tells where the drawing of a new project lies, and takes it away again.
 * Showing fills the content, makes overlay and dialog visible and lets holdFocus keep the focus
 * inside; closing undoes this in one place, whether it was asked for by a button, the overlay,
 * holdFocus or a new drawing. The function kept in releaseFocus marks the hint as open.
 */
import { storage } from "../../core/storage.ts";
import { holdFocus } from "../../ui/dialogFocus.ts";
import { element } from "../../ui/element.ts";
import { onNewDrawing } from "../saved/reopenScore.ts";
import { findProjectsFolder } from "./projectsFolder.ts";

const DISMISSED_KEY = "velmora.projectCreatedHint";

/**
 * An id that the page lacks gives an empty list, which flatMap drops, so callers need no null
 * check.
 */
const parts = () =>
  ["inkscape-hint-overlay", "inkscape-hint-dialog"].flatMap((id) => document.getElementById(id) ?? []);

let releaseFocus: (() => void) | null = null;

/** Tells the maker of a new project where to draw: in this file, or anywhere in its folder. Never again if asked not to. */
export async function showProjectCreated(project: string, introduction: string, file = ""): Promise<void> {
  if (storage.get(DISMISSED_KEY) === "true") return;
  const content = document.getElementById("inkscape-hint-content");
  if (!content) return;
  const folder = await findProjectsFolder();
  content.replaceChildren(
    element("p", {}, introduction),
    element("p", {}, element("code", {}, [folder, project, file].filter(Boolean).join("/"))),
    element("p", {}, "Save there, and every screen shows the new drawing within two seconds."),
  );
  for (const part of parts()) part.classList.add("visible");
  const dialog = document.getElementById("inkscape-hint-dialog");
  if (dialog) releaseFocus = holdFocus(dialog, closeHint);
}

export function initHintDialog(): void {
  // It has been done already.
  onNewDrawing(closeHint);
  for (const id of ["inkscape-hint-close", "inkscape-hint-overlay", "inkscape-hint-ok"])
    document.getElementById(id)?.addEventListener("click", closeHint);
}

function closeHint(): void {
  // New drawings call this also when no hint is open; without the check the tick box would be read
  // then, too.
  if (!releaseFocus) return;
  const dismiss = document.getElementById("inkscape-hint-dismiss");
  if (dismiss instanceof HTMLInputElement && dismiss.checked) storage.set(DISMISSED_KEY, "true");
  for (const part of parts()) part.classList.remove("visible");
  releaseFocus();
  releaseFocus = null;
}
