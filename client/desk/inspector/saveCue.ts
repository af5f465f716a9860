import { randomSuffix } from "../../../common/randomSuffix.ts";
import { askServer } from "../../core/askServer.ts";
import { readProjectFile } from "../../files/projectFiles.ts";
import { writtenUid } from "../../parser/cueId.ts";
import { suppressScoreReload } from "../../projects/open/scoreWatcher.ts";
import { takeUpCueTexts } from "../../projects/open/takeUpCueTexts.ts";
import { sourceOf } from "../../score/drawingSource.ts";
import { project } from "../../state/project.ts";
import type { WrittenElement } from "./writtenElements.ts";

/**
 * Writes an element's cue text into the drawing's file, and leaves all the rest of the file as it is. Throws, with the
 * file untouched, when it holds another text by now than the one that was read.
 */
export async function saveCue(drawing: Element, element: WrittenElement, text: string): Promise<void> {
  const file = sourceOf(drawing)?.file ?? "";
  suppressScoreReload();
  const [edit, body] = element.isCueInId
    ? ["patch-svg-id", { oldId: element.id, newId: text || plainId(element.cue) }]
    : ["set-svg-attr", { elementId: element.id, value: text, was: element.cue }];
  await askServer(`/api/project/${encodeURIComponent(project.currentProject ?? "")}/${edit}`, {
    ...body,
    file,
  });
}

/** Brings what stands in the file by now to the screen, be it from here or from another composer. */
export async function catchUp(drawing: Element): Promise<void> {
  const source = sourceOf(drawing);
  if (source) await takeUpCueTexts(drawing, (await readProjectFile(source.file)).text);
}

function plainId(cue: string): string {
  return `${writtenUid(cue) ?? "vlm"}-${randomSuffix()}`;
}
