import { makeListeners } from "../core/listeners.ts";
import { expectedFiles } from "../sound/buffers/expectedSounds.ts";

/** Who plays sounds beside the score's cues says which: paths below the project's folder of sounds, of files and folders. */
const users = new Set<() => readonly string[]>();

export function registerSoundUser(paths: () => readonly string[]): void {
  users.add(paths);
}

export function soundsInUse(): readonly string[] {
  return [...expectedFiles(), ...[...users].flatMap((paths) => paths())].filter(Boolean);
}

const trashed = makeListeners<[path: string]>("[audio] What plays a deleted sound stays:");

/** Called with each file or folder that this performer has thrown away. */
export const onSoundTrashed = trashed.add;
export const tellTrashed = trashed.tell;
