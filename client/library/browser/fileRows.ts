/*
 * Builds the rows of the sound library, for files, folders and things in the bin, and lets the
 * arrow keys walk through the files. The callers pass in what each button does, so nothing here
 * changes a file. The class names tie the parts together: the key handler finds files by
 * `audio-name` and their rows by `audio-row`.
 */
import { projectPath } from "../../state/project.ts";
import { button } from "../../ui/dialogCard.ts";
import { element } from "../../ui/element.ts";
import type { AudioFacts } from "../audioFolder.ts";
import { describeFile } from "./fileTexts.ts";
import { togglePreview } from "./listen.ts";

interface FileRow {
  readonly name: string;
  /** Below the project's folder of sounds. */
  readonly path: string;
  readonly facts: AudioFacts;
  readonly isInUse: boolean;
  /** Of the row's buttons, in their order: what each does. */
  readonly actions: Readonly<Record<string, () => void>>;
  cannotPlay(): void;
}

const TITLES: Readonly<Record<string, string>> = { Move: "Move to different folder", "×": "Move to trash" };

const IN_USE = { title: "In use in score", "data-in-use": "" };

export function fileRow({ name, path, facts, isInUse, actions, cannotPlay }: FileRow): HTMLElement {
  // Encoded piece by piece, so that the slashes between folders survive.
  const address = projectPath("audio") + path.split("/").map(encodeURIComponent).join("/");
  // `play` is declared only on the next line, which is fine because this runs on a click, not
  // before.
  const listen = () => togglePreview(play, address, cannotPlay);
  const play = button("▶", listen, { class: "icon-button", title: "Preview", "aria-label": "Preview" });
  // The name previews as well, and the arrow keys rely on that. The spread comes last so that its
  // title replaces the file's name when the sound is in use.
  const label = button(name, listen, {
    class: "audio-name",
    title: name,
    ...(isInUse && IN_USE),
  });
  return rowOf(
    play,
    label,
    element("span", { class: "audio-facts" }, describeFile(facts)),
    ...buttonsFor(actions),
  );
}

export function folderRow(name: string, open: () => void, actions: FileRow["actions"]): HTMLElement {
  return rowOf(button(`${name}/`, open, { class: "audio-folder" }), ...buttonsFor(actions));
}

export function trashedRow(name: string, isInUse: boolean, actions: FileRow["actions"]): HTMLElement {
  const label = element("span", { class: "audio-folder", ...(isInUse && IN_USE) }, name);
  return rowOf(label, ...buttonsFor(actions));
}

function rowOf(...parts: readonly HTMLElement[]): HTMLElement {
  return element("div", { class: "audio-row" }, ...parts);
}

function buttonsFor(actions: FileRow["actions"]): HTMLElement[] {
  return Object.entries(actions).map(([name, run]) =>
    button(name, run, {
      class: name === "×" ? "close-button" : "button button--small",
      title: TITLES[name] ?? name,
    }),
  );
}

/** The arrow keys go through the files by ear: each plays as it is reached. */
export function playByArrows(list: HTMLElement): void {
  list.addEventListener("keydown", (event) => {
    const step = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
    if (step === 0) return;
    event.preventDefault();
    const names = [...list.querySelectorAll<HTMLElement>(".audio-name")];
    const row = document.activeElement?.closest(".audio-row");
    // With the focus outside any file row the index is -1: down gives 0, the first file, and up
    // gives -2, which is nothing. Stepping past either end also finds nothing, so the focus stays.
    const next = names[names.findIndex((name) => name.parentElement === row) + step];
    next?.focus();
    next?.click();
  });
}
