import { askServer } from "../core/askServer.ts";

/** What lies directly in a folder of the project's sounds. */
export interface AudioFolder {
  readonly directories?: readonly string[];
  readonly files?: readonly string[];
  /** By the file's name. */
  readonly fileMeta?: Readonly<Record<string, AudioFacts>>;
}

export interface AudioFacts {
  /** Seconds */
  readonly duration?: number;
  readonly channels?: number;
  /** Milliseconds since the epoch, or a date as text. */
  readonly mtime?: number | string;
}

/** `folder` lies below the project's folder of sounds; "" is that folder. */
export function readAudioFolder(project: string, folder: string): Promise<AudioFolder> {
  return askServer(`/api/audio-tree/${audioAddress(project, folder)}`);
}

/** A project's name with the path of a sound, for an address. */
function audioAddress(project: string, path: string): string {
  return [project, ...path.split("/").filter(Boolean)].map(encodeURIComponent).join("/");
}

export function pathIn(folder: string, name: string): string {
  return folder ? `${folder}/${name}` : name;
}
