import type { Drawing, DrawnElement } from "./drawing.ts";
import { RefusedEdit } from "./refusedEdit.ts";
import {
  type ElementPlace,
  elementAt,
  findElement,
  groupSvgElements,
  insertSvgElements,
  nameSvgElements,
  setAttributes,
  spliceExtentLine,
  wrapSvgElement,
} from "./spliceScore.ts";

/** A change of a drawing's file, under the name of the server's route and with what it takes. */
export type DrawingEdit =
  | {
      readonly edit: "set-svg-attr";
      readonly elementId: string;
      readonly value: string;
      /** The attribute that holds the cue, by default `data-velmora`. The other two also hold names, and mark layers. */
      readonly attribute?: "data-velmora" | "inkscape:label" | "inkscape:groupmode" | undefined;
      /** The text that `value` is to replace: who has begun with another would undo what somebody has written since. */
      readonly was?: string | undefined;
      /** Which of several elements with this id. */
      readonly seen?: ElementPlace | undefined;
    }
  | {
      readonly edit: "name-svg-elements";
      readonly elements: readonly (ElementPlace & { readonly id: string })[];
    }
  | { readonly edit: "insert-svg-elements"; readonly snippet: string }
  | {
      readonly edit: "group-elements";
      readonly elementIds: readonly string[];
      readonly groupId: string;
      readonly groupDsl?: string | undefined;
    }
  | {
      readonly edit: "wrap-svg-element";
      readonly elementId: string;
      readonly wrapperId: string;
      readonly wrapperDsl: string;
    }
  | {
      readonly edit: "upsert-extent-line";
      readonly hostId: string;
      readonly groupId: string;
      /** The line that shows a cue's extent; an empty text only removes the present one. */
      readonly markup: string;
    };

/** The drawing's new text, in which nothing else has changed. Throws when the edit cannot be made. */
export function applyEdit(drawing: Drawing, file: string, change: DrawingEdit): string {
  switch (change.edit) {
    case "set-svg-attr":
      return setCue(drawing, file, change);
    case "name-svg-elements":
      return nameSvgElements(drawing, change.elements) ?? refuse(CHANGED, 409);
    case "insert-svg-elements":
      return insertSvgElements(drawing, change.snippet) ?? refuse("no </svg> closing tag found");
    case "group-elements": {
      const { elementIds, groupId, groupDsl } = change;
      const grouped = groupSvgElements(drawing, elementIds, groupId, file, groupDsl);
      return grouped.ok ? grouped.svg : refuse(grouped.error, 404);
    }
    case "wrap-svg-element": {
      const { elementId, wrapperId, wrapperDsl } = change;
      return wrapSvgElement(drawing, elementId, wrapperId, wrapperDsl) ?? refuseMissing(elementId, file);
    }
    case "upsert-extent-line": {
      const { hostId, groupId, markup } = change;
      return (
        spliceExtentLine(drawing, hostId, groupId, markup) ?? refuse(`element "${hostId}" not found`, 404)
      );
    }
  }
}

const CHANGED = "The drawing has been changed in the meantime.";

export type CueEdit = Extract<DrawingEdit, { edit: "set-svg-attr" }>;

function setCue(drawing: Drawing, file: string, change: CueEdit): string {
  const element = findCued(drawing, file, change);
  if (change.was !== undefined && change.was !== cueBefore(element, change))
    refuse("Somebody has changed this cue in the meantime.", 409);
  return setAttributes(drawing, [{ element, attributes: cueOf(change) }]);
}

/** What the edit makes of its element. */
export function cueOf({ attribute = "data-velmora", value }: CueEdit): Readonly<Record<string, string>> {
  return { [attribute]: value };
}

/** What stands where the edit writes. */
export function cueBefore({ attributes }: DrawnElement, { attribute = "data-velmora" }: CueEdit): string {
  return attributes[attribute] ?? "";
}

/** The element whose cue an edit means. */
export function findCued(drawing: Drawing, file: string, { elementId, seen }: CueEdit): DrawnElement {
  const element = seen ? elementAt(drawing, seen) : findElement(drawing, elementId);
  if (seen && element?.attributes["id"] !== elementId) refuse(CHANGED, 409);
  return element ?? refuseMissing(elementId, file);
}

export function refuseMissing(elementId: string, file: string): never {
  return refuse(`Element id="${elementId}" not found in ${file}`, 404);
}

function refuse(reason: string, status?: number, warning?: string): never {
  throw new RefusedEdit(reason, status, warning);
}
