/*
 * Finds the parameter by which a cue names a project file, and copies a chosen file into the
 * folder that belongs to it. The lookup goes from the cue's word to its type, then to the first
 * parameter whose text meaning is in the table. Sounds are handed to the library's upload;
 * pictures and films are checked for a taken name and sent from here.
 */
import { sendProjectFile } from "../../../files/sendProjectFile.ts";
import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../../../parser/kinds/cueWords.ts";
import type { TextMeaning } from "../../../parser/kinds/parameter.ts";
import { type ProjectFolder, project, projectPath } from "../../../state/project.ts";
import { askFirst } from "../../../ui/askFirst.ts";
import type { Say } from "../../../ui/dialogCard.ts";

/** A parameter whose value is a file in a folder of the project. */
export interface FileParameter extends FileKind {
  readonly key: string;
}

interface FileKind {
  readonly folder: ProjectFolder;
  readonly accept: string;
  readonly label: string;
}

const FILES: { readonly [Meaning in TextMeaning]?: FileKind } = {
  "sound file": { folder: "audio", accept: "audio/*", label: "Sound file…" },
  "picture file": { folder: "images", accept: "image/*", label: "Picture file…" },
  "film file": { folder: "video", accept: "video/*", label: "Video file…" },
};

/** Of a cue, by its name. */
export function fileParameterOf(cue: string): FileParameter | undefined {
  const type = TYPE_BY_WORD.get(cue);
  // An unknown word has no type, so the loop runs over an empty object and the answer is
  // undefined.
  for (const [key, { text }] of Object.entries(type ? CUE_KINDS[type].parameters : {})) {
    const kind = text && FILES[text];
    if (kind) return { key, ...kind };
  }
  return undefined;
}

/** Brings a file from this device into a folder of the project. Nothing is replaced unasked. */
export async function bringFile(
  file: File,
  folder: ProjectFolder,
  fill: (path: string) => void,
  say: Say,
): Promise<void> {
  if (folder === "audio") {
    const { handleAudioUpload } = await import("../../../library/browser/handleAudioUpload.ts");
    return handleAudioUpload(file, fill, say);
  }
  // Unencoded, a `#` or `?` in the name would cut the address short: `a#1.png` is asked for as
  // `a%231.png`.
  const address = projectPath(folder) + encodeURIComponent(file.name);
  const isTaken = (await fetch(address, { method: "HEAD" })).ok;
  // Declining still fills the cue, with the name of the file that is there, and sends nothing.
  if (isTaken && !(await mayReplace(file.name))) return fill(file.name);
  say(`Copying ${file.name}…`);
  // If this rejects, the cue stays unfilled and no success is told; the caller gets the error.
  await sendProjectFile(project.currentProject ?? "", `${folder}/${file.name}`, file);
  fill(file.name);
  say(`${file.name} lies in the project's folder ${folder} now.`, "good");
}

function mayReplace(name: string): Promise<boolean> {
  return new Promise((resolve) =>
    askFirst(`The project has a “${name}” already.`, {
      "Replace it": () => resolve(true),
      "Take what is there": () => resolve(false),
    }),
  );
}
