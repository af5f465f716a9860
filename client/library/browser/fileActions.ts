import { askServer, reasonOf } from "../../core/askServer.ts";
import { project } from "../../state/project.ts";
import { tellTrashed } from "../soundsInUse.ts";

type Change = "mkdir" | "trash" | "restore" | "move";

async function change(what: Change, body: { readonly path: string; readonly targetDir?: string }) {
  await askServer(`/api/audio-${what}/${encodeURIComponent(project.currentProject ?? "")}`, body).catch(
    (error) => {
      throw new Error(reasonOf(error, "Failed"));
    },
  );
}

export function makeAudioFolder(path: string): Promise<void> {
  return change("mkdir", { path });
}

/** Takes a file, or a folder with all that is in it, out of the library. */
export async function trashAudioFile(path: string): Promise<void> {
  await change("trash", { path });
  tellTrashed(path);
}

/** Puts a file or folder back from the bin, into a folder of the library; "" is its top. */
export function restoreAudioFile(path: string, folder: string): Promise<void> {
  return change("restore", folder ? { path, targetDir: folder } : { path });
}

export function moveAudioFile(path: string, folder: string): Promise<void> {
  return change("move", { path, targetDir: folder });
}

/** The names of what was thrown away, files and folders. */
export async function readTrash(): Promise<readonly string[]> {
  const address = `/api/audio-trash/${encodeURIComponent(project.currentProject ?? "")}`;
  const { files } = await askServer<{ readonly files: readonly { readonly path: string }[] }>(address);
  return files.map(({ path }) => path);
}
