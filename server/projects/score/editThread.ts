/** A thread that edits drawings: reading a large one would hold up the room's clock. */
import { parentPort } from "node:worker_threads";
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { type BringBackTask, type EditedDrawing, type EditTask, editDrawing } from "./scoreEdits.ts";

export type ThreadAnswer =
  | { readonly edited: EditedDrawing }
  /** An error loses its class on the way. */
  | { readonly error: unknown; readonly refusal: { status: number; warning: string | undefined } | null };

parentPort?.on("message", (task: EditTask | BringBackTask) => {
  const answer = answerTo(task);
  const bytes = "edited" in answer ? answer.edited.bytes : null;
  parentPort?.postMessage(answer, bytes ? [bytes.buffer as ArrayBuffer] : []);
});

function answerTo(task: EditTask | BringBackTask): ThreadAnswer {
  try {
    return { edited: editDrawing(task) };
  } catch (error) {
    const isRefused = error instanceof RefusedEdit;
    return { error, refusal: isRefused ? { status: error.status, warning: error.warning } : null };
  }
}
