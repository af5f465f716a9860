import { tabStorage } from "../../../core/storage.ts";
import { project } from "../../../state/project.ts";

/** What has been saved from this tab, to be known again when an older state of the drawing is saved over it. */
const KEY = "velmora_savedCues";

export interface SavedCue {
  readonly cue: string;
  /** The texts that the element had before. */
  readonly former: readonly string[];
}

type SavedCues = Readonly<Record<string, SavedCue>>;

export function noteSavedCue(file: string, key: string, before: string, cue: string): void {
  const cues = read();
  const name = nameOf(file, key);
  const known = cues[name]?.former ?? [];
  const former = [...new Set([...known, before])].filter((text) => text !== cue);
  tabStorage.set(KEY, JSON.stringify({ ...cues, [name]: { cue, former } }));
}

export function hasSavedCues(): boolean {
  return tabStorage.get(KEY) !== null;
}

/** Answers for each element of a file. */
export function savedCuesOf(file: string): (key: string) => SavedCue | undefined {
  const cues = read();
  return (key) => cues[nameOf(file, key)];
}

export function forgetSavedCue(file: string, key: string): void {
  const { [nameOf(file, key)]: _, ...others } = read();
  tabStorage.set(KEY, Object.keys(others).length > 0 ? JSON.stringify(others) : null);
}

function nameOf(file: string, key: string): string {
  return `${project.currentProject}/${file}#${key}`;
}

function read(): SavedCues {
  return JSON.parse(tabStorage.get(KEY) ?? "{}");
}
