/** Edits drawings beside the server: reading a large one would hold up the room's clock. */
import { RefusedEdit } from "../../../common/drawing/refusedEdit.ts";
import { doWork } from "../../workBeside.ts";
import { type DrawingTask, type EditedDrawing, editDrawing } from "./drawingTasks.ts";

export type EditAnswer =
  | { readonly edited: EditedDrawing }
  /** An error loses its class on the way. */
  | { readonly error: unknown; readonly refusal: { status: number; warning: string | undefined } | null };

doWork((task: DrawingTask): EditAnswer => {
  try {
    return { edited: editDrawing(task) };
  } catch (error) {
    const isRefused = error instanceof RefusedEdit;
    return { error, refusal: isRefused ? { status: error.status, warning: error.warning } : null };
  }
});
