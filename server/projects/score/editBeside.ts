import { stat } from "node:fs/promises";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { DRAWING } from "../../limits.ts";
import { WorkFailed, workBeside } from "../../workBeside.ts";
import type { DrawingTask, EditedDrawing } from "./drawingTasks.ts";
import type { EditAnswer } from "./editProcess.ts";

const editSmall = workBeside<DrawingTask, EditAnswer>("editProcess.js", DRAWING.memory);
const editLarge = workBeside<DrawingTask, EditAnswer>("editProcess.js", DRAWING.memory);

/** `editDrawing` in a process of its own. Who edits a large drawing keeps only others waiting who do. */
export async function editBeside(task: DrawingTask): Promise<EditedDrawing> {
  // What cannot be read is told by the process.
  const { size } = await stat(task.path).catch(() => ({ size: 0 }));
  if (size > DRAWING.changed) throw tooLarge(task);
  const edit = size > DRAWING.quick ? editLarge : editSmall;
  const answer = await edit(task).catch((error) => {
    throw error instanceof WorkFailed ? tooLarge(task) : error;
  });
  if ("edited" in answer) return answer.edited;
  const { error, refusal } = answer;
  throw refusal && error instanceof Error
    ? new RefusedEdit(error.message, refusal.status, refusal.warning)
    : error;
}

function tooLarge({ file }: DrawingTask): RefusedEdit {
  return new RefusedEdit(`${file} is too large to be changed here, and stays as it is.`, 413);
}
