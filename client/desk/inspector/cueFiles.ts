import { sendProjectFile } from "../../files/sendProjectFile.ts";
import { project } from "../../state/project.ts";

/** A parameter whose value is a file in a folder of the project. */
export interface FileParameter {
  readonly key: string;
  readonly folder: string;
  readonly accept: string;
  readonly label: string;
}

/** By the name of the cue. */
export const FILE_PARAMETERS: Readonly<Record<string, FileParameter>> = {
  audio: { key: "src", folder: "audio", accept: "audio/*", label: "Sound file…" },
  image: { key: "src", folder: "images", accept: "image/*", label: "Picture file…" },
  video: { key: "file", folder: "video", accept: "video/*", label: "Video file…" },
};

export function copyToProject(folder: string, file: File): Promise<void> {
  return sendProjectFile(project.currentProject ?? "", `${folder}/${file.name}`, file);
}
