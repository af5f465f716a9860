import { askServer } from "../../../core/askServer.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { type AnyEdit, makeEdit } from "../../../parser/edits/makeEdit.ts";
import { type EditNote, noteEdit } from "../../../parser/edits/savedEdits.ts";
import { project } from "../../../state/project.ts";
import { rewriteHere } from "./rewriteHere.ts";
import { noteHere } from "./savedEdits.ts";

/**
 * Changes one thing in a drawing of the open project, on the server or in a folder of this machine, and leaves every
 * other character as it is. Throws, with the file untouched, when it cannot.
 */
export async function editFile(file: string, change: AnyEdit): Promise<void> {
  const name = project.currentProject ?? "";
  if (localProjectFS.isActiveForProject(name)) return editHere(file, change);
  const { edit, ...body } = change;
  await askServer(`/api/project/${encodeURIComponent(name)}/${edit}`, { ...body, file });
}

async function editHere(file: string, change: AnyEdit): Promise<void> {
  let note: EditNote | undefined;
  await rewriteHere(file, (drawing) => {
    note = noteEdit(drawing, file, change);
    return makeEdit(drawing, file, change);
  });
  if (note) noteHere(file, note);
}
