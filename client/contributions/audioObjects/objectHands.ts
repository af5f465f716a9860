/*
 * Listens on the common ground of the objects and works out from the pressed part which object is
 * meant and what the hand wants of it. An edge or end handle leads to a stretch, other parts to a
 * choice and a group move. Both drags run through dragOverScore.
 */
import { makeScope } from "../../core/scope.ts";
import { drawingScope } from "../../state/project.ts";
import type { DragGesture, PointerPlace } from "../../ui/drag.ts";
import { dragOverScore } from "../dragOverScore.ts";
import { isEditing } from "../editMode.ts";
import { readScoreGrid } from "../scorePoints.ts";
import { beginGroupMove, select, selection, toggleSelected } from "../selection.ts";
import { audioObjects } from "./audioObjects.ts";
import { chosenObjects } from "./chosenObjects.ts";
import type { Edge } from "./drawnObject.ts";
import { objectGround } from "./drawObjects.ts";
import { editObjects } from "./editObjects.ts";
import { stretchObject } from "./stretchObject.ts";
import { toGrid } from "./toGrid.ts";

/** In the edit mode, a press chooses an object, a drag moves or stretches it, and a double click opens its editor. */

objectGround.addEventListener("pointerdown", (press) => {
  const part = isEditing() && press.button === 0 ? partUnder(press) : null;
  const id = objectOf(part);
  // A press that means no object goes on to other listeners untouched. Only below this line is it
  // kept from them.
  if (!part || !id) return;
  press.preventDefault();
  press.stopPropagation();
  const scope = (drawingScope() ?? makeScope()).child();
  const edge = edgeOf(part);
  if (edge) {
    // A stretch concerns this one object, whatever else is chosen, and Shift plays no part in it.
    if (!selection.has(id)) select(id);
    dragOverScore(press, scope, () => stretchObject(id, edge));
    return;
  }
  // A press on a chosen object without Shift leaves the choice alone, so that the whole group can
  // be dragged. Shift may take the object out of the choice, and then no drag begins.
  if (press.shiftKey) toggleSelected(id);
  else if (!selection.has(id)) select(id);
  if (selection.has(id)) dragOverScore(press, scope, (place) => moveFrom(id, place));
});

objectGround.addEventListener("dblclick", (event) => {
  const id = objectOf(partUnder(event));
  if (!id || !isEditing()) return;
  event.stopPropagation();
  const chosen = chosenObjects();
  const object = audioObjects.get(id);
  // With several chosen, the editor opens for all of them; otherwise for the object under the
  // pointer.
  if (chosen.length > 1) editObjects(chosen, event);
  else if (object) editObjects([object], event);
});

/** What a press means: a finger's room beside an edge counts only where no other object lies. */
function partUnder({ target, clientX, clientY }: MouseEvent): SVGElement | null {
  if (!(target instanceof SVGElement) || !target.matches(".vlm-audio-edge--wide")) {
    return target instanceof SVGElement ? target : null;
  }
  // The topmost body at this point wins, the object's own included, and then the press means a
  // move instead of a stretch.
  const below = document.elementsFromPoint(clientX, clientY).find((part) => part.matches(".vlm-audio-body"));
  return below instanceof SVGElement ? below : target;
}

function objectOf(part: Element | null): string | null {
  return part?.closest<SVGElement>("[data-audio-object-id]")?.dataset["audioObjectId"] ?? null;
}

function edgeOf(part: SVGElement): Edge | "end" | null {
  if (part.matches(".vlm-audio-end-handle")) return "end";
  const { edge } = part.dataset;
  return edge === "right" || edge === "bottom" || edge === "top" ? edge : null;
}

function moveFrom(id: string, press: PointerPlace): DragGesture {
  // The grid is read again at each move, so the way is measured on the score as it then lies. The
  // way is rounded, not the place, so objects that lie off the grid keep their distances to each
  // other.
  const from = readScoreGrid()?.worldAt(press);
  const group = beginGroupMove(id);
  return {
    move(pointer) {
      const to = readScoreGrid()?.worldAt(pointer);
      if (from && to) group.move({ x: toGrid(to.x - from.x), y: toGrid(to.y - from.y) });
    },
    end: group.end,
  };
}
