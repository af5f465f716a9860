import type { CueAudioImpulse, CueAudioPool } from "../../parser/ast.ts";
import { hasAudioExtension } from "../buffers/audioExtension.ts";

export type FolderCue = CueAudioPool | CueAudioImpulse;

/** The path of the folder of sounds itself. */
export const TOP = ".";

/** Folder of the pool, without a slash at its end. */
export function poolPath({ params }: FolderCue): string {
  return String(params["path"] ?? "")
    .trim()
    .replace(/\/+$/, "");
}

/** Where a listed file lies in the project's folder of sounds. */
export function poolFile(cue: FolderCue, file: string): string {
  const path = poolPath(cue);
  return `${path === TOP ? "" : `${path}/`}${hasAudioExtension(file) ? file : `${file}.${cue.format}`}`;
}
