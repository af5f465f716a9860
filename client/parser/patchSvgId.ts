import { applyChanges, type Drawing, findAttribute, readDrawing } from "../../common/drawing/drawing.ts";
import { NAMES_BESIDE_ID } from "../../common/drawing/namesBesideId.ts";
import { RefusedEdit } from "../../common/drawing/refusedEdit.ts";
import { findElements } from "../../common/drawing/spliceScore.ts";
import { CUE_PREFIX_RE } from "./kinds/cueWords.ts";
import { renameElements } from "./renameElements.ts";

/** An edit that the server's route takes beside those of `DrawingEdit`. */
export interface IdEdit {
  readonly edit: "patch-svg-id";
  readonly oldId: string;
  readonly newId: string;
}

/** Gives another id to what bears one, as when the cue that stands there is edited. Throws when nothing bears it. */
export function patchSvgId(drawing: Drawing, file: string, { oldId, newId }: Omit<IdEdit, "edit">): string {
  const found = findElements(drawing, oldId);
  if (found.length === 0) {
    const problem = `id not found in ${file}`;
    throw new RefusedEdit(problem, 404, `[DSLEdit] ${problem}: "${oldId.slice(0, 80)}"`);
  }
  // A cue in them would come back with the old text.
  const formerCues = found.flatMap(({ start, tagEnd }) =>
    NAMES_BESIDE_ID.flatMap((name) => {
      const written = findAttribute(drawing.text.slice(start, tagEnd), name);
      if (!written?.value.includes("(")) return [];
      return [{ start: start + written.start, end: start + written.end, text: "" }];
    }),
  );
  const places = found.map((element) => drawing.elements.indexOf(element));
  const cleared = formerCues.length > 0 ? readDrawing(applyChanges(drawing.text, formerCues)) : drawing;
  const id = ownId(newId, (wanted) => drawing.byId.get(wanted)?.some((other) => !found.includes(other)));
  return renameElements(cleared, new Map(places.map((place) => [cleared.elements[place]!, id])));
}

/** Clones show the first of all that have an id. So a cue that another shape has as well gets a number, which no cue reads. */
function ownId(cue: string, isTaken: (id: string) => boolean | undefined): string {
  let id = cue;
  for (let count = 2; CUE_PREFIX_RE.test(cue) && isTaken(id); count++) id = `${cue}-${count}`;
  return id;
}
