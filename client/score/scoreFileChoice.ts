import { storage } from "../core/storage.ts";
import { element } from "../ui/element.ts";

/** A score may have a file for each part. A performer's name says which they play, until they choose one on their device. */
let offered: readonly string[] = [];

/** The files that the open project has, for the preferences. */
export function offerScoreFiles(files: readonly string[]): void {
  offered = files;
}

const storageKey = (project: string) => `velmora_scoreFile_${project}`;

/** The file that was chosen here, if it is still there. */
export function chosenScoreFile(project: string): string | undefined {
  const chosen = storage.get(storageKey(project));
  return offered.find((file) => file === chosen);
}

/** Null where there is one score for all. */
export function buildScoreFileField(project: string): HTMLSelectElement | null {
  if (offered.length < 2) return null;
  const field = element(
    "select",
    { name: "scoreFile" },
    new Option("The one for my name", ""),
    ...offered.map((file) => new Option(file.replace(/\.svg$/i, ""), file)),
  );
  field.value = chosenScoreFile(project) ?? "";
  return field;
}

/** Counts from the next load on. */
export function saveScoreFileFromForm(form: HTMLFormElement, project: string): void {
  const file = new FormData(form).get("scoreFile");
  if (file !== null) storage.set(storageKey(project), String(file) || null);
}
