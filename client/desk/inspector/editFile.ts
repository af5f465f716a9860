import { readDrawing } from "../../../common/drawing/drawing.ts";
import {
  groupSvgElements,
  insertSvgElements,
  type NamelessElement,
  nameSvgElements,
  patchSvgId,
  setSvgDataAttr,
  spliceExtentLine,
  wrapSvgElement,
} from "../../../common/drawing/spliceScore.ts";
import { askServer } from "../../core/askServer.ts";
import { localProjectFS } from "../../files/localProjectFS.ts";
import { suppressScoreReload } from "../../projects/open/scoreWatcher.ts";
import { project } from "../../state/project.ts";

/** A change of a drawing's file, under the name of the server's route and with what it takes. */
export type FileEdit =
  | {
      readonly edit: "set-svg-attr";
      readonly elementId: string;
      readonly value: string;
      readonly was: string;
    }
  | { readonly edit: "patch-svg-id"; readonly oldId: string; readonly newId: string }
  | {
      readonly edit: "name-svg-elements";
      readonly elements: readonly (NamelessElement & { readonly id: string })[];
    }
  | { readonly edit: "insert-svg-elements"; readonly snippet: string }
  | { readonly edit: "group-elements"; readonly elementIds: readonly string[]; readonly groupId: string }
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
      /** Empty, the line only goes. */
      readonly markup: string;
    };

/**
 * Changes one thing in a drawing of the open project, on the server or in a folder of this machine, and leaves every
 * other character as it is. Throws, with the file untouched, when it cannot.
 */
export async function editFile(file: string, change: FileEdit): Promise<void> {
  const name = project.currentProject ?? "";
  if (localProjectFS.isActiveForProject(name)) return editHere(file, change);
  const { edit, ...body } = change;
  await askServer(`/api/project/${encodeURIComponent(name)}/${edit}`, { ...body, file });
}

async function editHere(file: string, change: FileEdit): Promise<void> {
  // What the server keeps is known by its text, so that another's save in the same moment is not passed over.
  suppressScoreReload();
  const text = await localProjectFS.readText(file);
  // It would be written back in another encoding than it names.
  if (/^\s*<\?xml[^>]*\sencoding\s*=\s*["'](?!utf-8)/i.test(text))
    throw new Error(`${file} is not saved as UTF-8. Save it so in your drawing program, then try again.`);
  const edited = splice(text, file, change);
  if (edited === null) throw new Error(`The element is no longer in ${file}.`);
  await localProjectFS.writeText(file, edited);
}

function splice(text: string, file: string, change: FileEdit): string | null {
  const drawing = readDrawing(text);
  switch (change.edit) {
    case "set-svg-attr": {
      const { elementId, value, was } = change;
      const found = drawing.byId.get(elementId)?.[0]?.attributes["data-velmora"] ?? "";
      if (found !== was) throw new Error("The cue has been changed in the meantime.");
      return setSvgDataAttr(drawing, elementId, value);
    }
    case "patch-svg-id":
      return patchSvgId(drawing, change.oldId, change.newId);
    case "name-svg-elements":
      return nameSvgElements(drawing, change.elements);
    case "insert-svg-elements":
      return insertSvgElements(drawing, change.snippet);
    case "group-elements": {
      const grouped = groupSvgElements(drawing, change.elementIds, change.groupId, file);
      return grouped.ok ? grouped.svg : null;
    }
    case "wrap-svg-element":
      return wrapSvgElement(drawing, change.elementId, change.wrapperId, change.wrapperDsl);
    case "upsert-extent-line":
      return spliceExtentLine(drawing, change.hostId, change.groupId, change.markup);
  }
}
