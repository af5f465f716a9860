import { applyEdit, type DrawingEdit } from "../../../../common/drawing/applyEdit.ts";
import { cueSavedBy } from "../../../../common/drawing/cueSaved.ts";
import { readDrawing } from "../../../../common/drawing/drawing.ts";
import { decodeDrawing } from "../../../../common/drawing/drawingText.ts";
import { askServer } from "../../../core/askServer.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { type IdEdit, patchSvgId } from "../../../parser/patchSvgId.ts";
import { suppressScoreReload } from "../../../projects/saved/scoreWatcher.ts";
import { project } from "../../../state/project.ts";
import { noteSavedCue } from "./savedCues.ts";

/**
 * Changes one thing in a drawing of the open project, on the server or in a folder of this machine, and leaves every
 * other character as it is. Throws, with the file untouched, when it cannot.
 */
export async function editFile(file: string, change: DrawingEdit | IdEdit): Promise<void> {
  const name = project.currentProject ?? "";
  if (localProjectFS.isActiveForProject(name)) return editHere(file, change);
  const { edit, ...body } = change;
  await askServer(`/api/project/${encodeURIComponent(name)}/${edit}`, { ...body, file });
}

async function editHere(file: string, change: DrawingEdit | IdEdit): Promise<void> {
  // What the server keeps is known by its text, so that another's save in the same moment is not passed over.
  suppressScoreReload();
  const { text, encode } = decodeDrawing(new Uint8Array(await localProjectFS.readArrayBuffer(file)), file);
  const drawing = readDrawing(text);
  const edited =
    change.edit === "patch-svg-id" ? patchSvgId(drawing, file, change) : applyEdit(drawing, file, change);
  await localProjectFS.writeBytes(file, encode(edited));
  if (change.edit === "set-svg-attr") noteSavedCue(file, cueSavedBy(drawing, file, change));
}
