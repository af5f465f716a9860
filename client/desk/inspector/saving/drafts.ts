import { tabStorage } from "../../../core/storage.ts";
import { project } from "../../../state/project.ts";

/**
 * Cue texts that have been written and not yet saved. They outlive a change of the element, a cut connection and the
 * reload that another composer's drawing brings.
 */
const KEY = "velmora_cueDrafts";

type Drafts = Readonly<Record<string, string>>;

export function draftOf(file: string, key: string): string | null {
  return read()[nameOf(file, key)] ?? null;
}

/** The keys of a file's elements whose cues wait to be saved. */
export function draftedIn(file: string): string[] {
  const start = nameOf(file, "");
  return Object.keys(read()).flatMap((name) => (name.startsWith(start) ? name.slice(start.length) : []));
}

/** Null when there is nothing left to save. */
export function keepDraft(file: string, key: string, text: string | null): void {
  const { [nameOf(file, key)]: _, ...others } = read();
  const drafts = text === null ? others : { ...others, [nameOf(file, key)]: text };
  tabStorage.set(KEY, Object.keys(drafts).length > 0 ? JSON.stringify(drafts) : null);
}

function nameOf(file: string, key: string): string {
  return `${project.currentProject}/${file}#${key}`;
}

function read(): Drafts {
  return JSON.parse(tabStorage.get(KEY) ?? "{}");
}
