import { tabStorage } from "../../core/storage.ts";
import { project } from "../../state/project.ts";

/**
 * Cue texts that have been written and not yet saved. They outlive a change of the element, a cut connection and the
 * reload that another composer's drawing brings.
 */
const KEY = "velmora_cueDrafts";

type Drafts = Readonly<Record<string, string>>;

export function draftOf(file: string, id: string): string | null {
  return read()[nameOf(file, id)] ?? null;
}

/** Null when there is nothing left to save. */
export function keepDraft(file: string, id: string, text: string | null): void {
  const { [nameOf(file, id)]: _, ...others } = read();
  const drafts = text === null ? others : { ...others, [nameOf(file, id)]: text };
  tabStorage.set(KEY, Object.keys(drafts).length > 0 ? JSON.stringify(drafts) : null);
}

function nameOf(file: string, id: string): string {
  return `${project.currentProject}/${file}#${id}`;
}

function read(): Drafts {
  return JSON.parse(tabStorage.get(KEY) ?? "{}");
}
