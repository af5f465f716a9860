import { type CueEdit, findCued } from "./applyEdit.ts";
import type { Drawing, DrawnElement } from "./drawing.ts";
import { elementKey } from "./elementKey.ts";

/** An element has another cue text now. */
export interface CueSaved {
  readonly key: string;
  readonly before: string;
  readonly after: string;
}

/** What an edit changes in the drawing as it was before. */
export function cueSavedBy(drawing: Drawing, file: string, change: CueEdit): CueSaved {
  const element = findCued(drawing, file, change);
  const key = elementKey(drawing, element, drawing.elements.indexOf(element), file);
  return { key, before: cueTextOf(element), after: change.value };
}

export function cueTextOf({ attributes }: DrawnElement): string {
  return attributes["data-velmora"] ?? "";
}
