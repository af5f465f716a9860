import { drawingOf } from "../worldCoords.ts";
import { renameReferences } from "./references.ts";

/** Gives an element on the screen a cue text as its id, numbered where another has it. All that refers to it follows. */
export function nameByCue(element: Element, cue: string): void {
  const { id: before } = element;
  if (before === cue) return;
  const drawing = drawingOf(element);
  const bearers = (id: string) => [...(drawing?.querySelectorAll(`#${CSS.escape(id)}`) ?? [])];
  let id = cue;
  for (let count = 2; bearers(id).some((other) => other !== element); count++) id = `${cue}-${count}`;
  const isMeant = before !== "" && bearers(before)[0] === element;
  element.id = id;
  if (drawing && isMeant) renameReferences(drawing, [[before, id]]);
}
