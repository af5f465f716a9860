import { applyEdit, type DrawingEdit } from "../../../common/drawing/applyEdit.ts";
import type { Drawing } from "../../../common/drawing/drawing.ts";
import { type IdEdit, patchSvgId } from "../patchSvgId.ts";

/** All that the page has changed in a drawing's file. */
export type AnyEdit = DrawingEdit | IdEdit;

/** The drawing's new text. Throws when the edit cannot be made. */
export function makeEdit(drawing: Drawing, file: string, change: AnyEdit): string {
  return change.edit === "patch-svg-id"
    ? patchSvgId(drawing, file, change)
    : applyEdit(drawing, file, change);
}
