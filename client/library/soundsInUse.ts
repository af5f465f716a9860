import { makeListeners } from "../core/listeners.ts";
import { expectedFiles } from "../sound/buffers/expectedSounds.ts";

/**
 * Who plays sounds of the project beside the score's cues says which: paths below its folder of sounds, of files and of
 * folders.
 */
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
