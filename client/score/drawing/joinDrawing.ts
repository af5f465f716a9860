import { keepRulesToDrawing, resolveLinks } from "./linkedFiles.ts";
import { keepReferencesApart } from "./ownIds.ts";
import { type Reference, referencesIn } from "./references.ts";

/** The ending that an id gets where another drawing had the same before. */
const ENDING = /__[a-z0-9]+$/;

/**
 * Readies new parts of a drawing that is on the screen, as `prepareDrawing` and `keepReferencesApart` have done with all
 * others. They have the ids of what they take the place of.
 */
export function readyToJoin(
  parts: SVGSVGElement,
  drawing: Element,
  address: string,
  replaced: readonly Element[],
): void {
  resolveLinks(parts, address);
  keepRulesToDrawing(parts, drawing);
  const renamed = replaced.filter(({ id }) => ENDING.test(id));
  const ids = new Map(renamed.map(({ id }) => [id.replace(ENDING, ""), id]));
  for (const element of parts.querySelectorAll("[id]")) element.id = ids.get(element.id) ?? element.id;
  for (const reference of referencesIn(parts)) reference.rename(ids);
  keepReferencesApart(parts);
  followIds(referencesIn(parts), drawing, parts);
}

/** Has references that were written for the drawing's file find what they mean on the screen. */
export function followIds(references: readonly Reference[], drawing: Element, parts = drawing): void {
  for (const reference of references) {
    const ids = new Map<string, string>();
    for (const id of reference.ids) {
      const isThere = [drawing, parts].some((part) => part.querySelector(`#${CSS.escape(id)}`));
      const ending = `[id^="${id.replaceAll(/[^\w-]/g, "_")}__"]`;
      const renamed =
        !isThere && drawing.querySelector(`[data-velmora-diskid="${CSS.escape(id)}"], ${ending}`);
      if (renamed) ids.set(id, renamed.id);
    }
    if (ids.size > 0) reference.rename(ids);
  }
}
