import { randomSuffix } from "../../../../common/randomSuffix.ts";
import { addressOfFile } from "../../../files/projectFiles.ts";
import { cuesIn, writtenUid } from "../../../parser/cueId.ts";
import { isCueId } from "../../../parser/kinds/cueWords.ts";
import { plainId } from "../../../parser/speltNames.ts";
import { takeUpSave } from "../../../projects/saved/takeUpSave.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { getDslExtentMarkup } from "../../../sound/extents/extents.ts";
import { hasLine, type WrittenElement } from "../choosing/writtenElements.ts";
import { editFile } from "./editFile.ts";

/** Writes an element's cue text into the drawing's file. Throws, with the file untouched, when another one stands there. */
export async function saveCue(drawing: Element, written: WrittenElement, text: string): Promise<void> {
  const { id, cue, cueIn, isAmbiguous, seen } = written;
  const file = sourceOf(drawing)?.file ?? "";
  await nameElements(drawing, [written]);
  if (cueIn === "name" && !isAmbiguous) {
    if (/\bpropagate\s*\(/.test(text) && cuesIn(text).length > 1)
      throw new Error("Its cue stands in its name, where propagate() can have no other cue beside it.");
    await editFile(file, { edit: "patch-svg-id", oldId: id, newId: text || freshId(cue) });
    return;
  }
  // In an id that others have as well, the text stays: one beside it goes before it.
  if (isAmbiguous && isCueId(plainId(id)) && !text)
    throw new Error("Its cue stands in a name that other shapes have as well.");
  const value = text === plainId(id) ? "" : text;
  const was = cueIn === "name" ? "" : cue;
  const attribute = cueIn === "label" ? ("inkscape:label" as const) : undefined;
  const which = isAmbiguous ? { seen } : {};
  await editFile(file, { edit: "set-svg-attr", elementId: id, value, attribute, was, ...which });
}

/** Gives ids in the file to those that have none: nothing else there finds them. */
export async function nameElements(drawing: Element, written: readonly WrittenElement[]): Promise<void> {
  const elements = written.flatMap(({ id, isNameless, seen }) => (isNameless ? [{ ...seen, id }] : []));
  if (elements.length === 0) return;
  await editFile(sourceOf(drawing)?.file ?? "", { edit: "name-svg-elements", elements });
}

/** Lets whoever opens the file see the line that shows how far a sound reaches, as it is on the screen now. */
export async function saveExtentLine(
  drawing: Element,
  { id, isAmbiguous }: WrittenElement,
  element: Element,
): Promise<void> {
  const source = isAmbiguous ? null : sourceOf(drawing);
  const groupId = `dsl-extent-${id}`;
  const markup = (element.id === id && getDslExtentMarkup(element)) || "";
  if (source && (markup || hasLine(source, groupId)))
    await editFile(source.file, { edit: "upsert-extent-line", hostId: id, groupId, markup });
}

/** Brings what stands in the file by now to the screen, be it from here or from another composer. */
export async function catchUp(drawing: Element): Promise<void> {
  const source = sourceOf(drawing);
  if (source) await takeUpSave(drawing, await addressOfFile(source.file));
}

function freshId(cue: string): string {
  return `${writtenUid(cue) ?? "vlm"}-${randomSuffix()}`;
}
