import { makeListeners } from "../core/listeners.ts";

/** Those who play sounds of the project say which: paths below its folder of sounds, of files and of folders. */
const users = new Set<() => readonly string[]>();

export function registerSoundUser(paths: () => readonly string[]): void {
  users.add(paths);
}

export function soundsInUse(): readonly string[] {
  return [...users].flatMap((paths) => paths()).filter(Boolean);
}

const trashed = makeListeners<[path: string]>("[audio] What plays a deleted sound stays:");

/** Called with each file or folder that this performer has thrown away. */
export const onSoundTrashed = trashed.add;
export const tellTrashed = trashed.tell;
