import type { AudioFacts } from "../audioFolder.ts";
import { formatChannels, formatLength } from "../soundTexts.ts";

const DAYS = ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"];

/** 1:05.3 │ stereo │ Tue Mar 5 */
export function describeFile({ duration = 0, channels = 0, mtime }: AudioFacts): string {
  const parts = [duration > 0 && formatLength(duration), formatChannels(channels)];
  if (mtime !== undefined) {
    const day = new Date(mtime);
    const date = day.toLocaleDateString(undefined, { month: "short", day: "numeric" });
    parts.push(`${DAYS[day.getDay()]} ${date}`);
  }
  return parts.filter(Boolean).join(" │ ");
}

/** What is asked before a folder with so much in it is thrown away. */
export function askToTrashFolder(name: string, files: number, folders: number): string {
  const counts = [count(files, "file"), count(folders, "subfolder")].filter(Boolean).join(" and ");
  return counts
    ? `Folder "${name}" contains ${counts}.\n\nMove entire folder to trash?`
    : `Move folder "${name}" to trash?`;
}

function count(number: number, noun: string): string {
  return number === 0 ? "" : `${number} ${noun}${number > 1 ? "s" : ""}`;
}

/** A new folder's name as it is written on the disk; empty when nothing of it can be. */
export function folderNameOf(typed: string): string {
  return typed
    .trim()
    .replace(/[^A-Za-z0-9_-]/g, "-")
    .replace(/-+/g, "-")
    .replace(/^-|-$/g, "");
}

/** "a.b.wav" is "a.b" and ".wav"; ".wav" has no ending. */
export function splitName(name: string): readonly [base: string, ending: string] {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ""];
}

const AUDIO_ENDING = /\.(wav|flac|mp3|ogg|webm|aac|aiff?|m4a)$/i;

/** Whether the score plays a file, or any in a folder. */
export function isPlayed(path: string, inUse: readonly string[]): boolean {
  return isFileInUse(path, inUse) || inUse.some((used) => used.startsWith(`${path}/`));
}

/** Cues may leave out the ending: "kick" is "kick.wav" as well as "kick.flac". */
export function isFileInUse(path: string, inUse: readonly string[]): boolean {
  const bare = (name: string) => name.replace(AUDIO_ENDING, "");
  return inUse.some((used) => bare(used) === bare(path));
}
