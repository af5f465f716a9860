import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { geometry } from "../../state/geometry.ts";
import type { PointerPlace } from "../../ui/drag.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { annotations, type NotePlacement } from "../annotations.ts";
import { dragOverScore } from "../dragOverScore.ts";
import { drawItems } from "../drawItems.ts";
import { isEditing } from "../editMode.ts";
import { readScoreGrid } from "../scorePoints.ts";
import {
  beginGroupMove,
  joinGroupMoves,
  onSelection,
  select,
  selection,
  toggleSelected,
} from "../selection.ts";
import { executeTrigger } from "../triggers/playTrigger.ts";
import { isScoreNote, makePinEl, positionAnnotation, type ScoreNote } from "./notePin.ts";
import { openEditForExisting } from "./writeNote.ts";

/** World units. */
const SHORTEST_EXTENT = 4;

/** Where a note stands on the score, by its id. */
export const getPinById = drawItems(isScoreNote, showNote);

/** Of the notes as they are written on the score, along the scroll axis, in world units. */
const written = new Map<string, number>();
/** Drawn, and not yet seen on the page: a list may come before its score. */
const unmeasured = new Set<string>();

/** For how far the playhead is in a note: as long as its bar, and never shorter than what is written. */
export function lengthOf({ id, placement }: ScoreNote): number {
  return Math.max(placement.extent ?? 0, written.get(id) ?? placement.width ?? 0);
}

function showNote(note: ScoreNote, scope: Scope): HTMLElement {
  const pin = makePinEl(note);
  const { id } = note;
  pin.classList.toggle("vlm-anno-selected", selection.has(id));
  unmeasured.add(id);
  // While nobody edits, a hand that begins on a text still moves the score.
  if (note.trigger) keepPresses(pin, scope, "1");
  const light = pin.querySelector<HTMLElement>("[data-annotation-id]") ?? pin;

  pin.addEventListener("pointerdown", (press) => {
    if (!isEditing() || press.button !== 0) return;
    press.stopPropagation();
    const isHandle = press.target instanceof Element && press.target.matches(".vlm-extent-handle");
    if (isHandle) dragOverScore(press, scope.child(), () => stretch(id, pin));
    else dragOverScore(press, scope.child(), (place) => drag(id, place));
  });
  pin.addEventListener("click", (event) => {
    event.stopPropagation();
    if (!isEditing()) {
      if (note.trigger) executeTrigger(note, { light });
    } else if (event.shiftKey) toggleSelected(id);
    else select(id);
  });
  pin.addEventListener("dblclick", (event) => {
    event.stopPropagation();
    const now = annotations.get(id);
    if (isEditing() && now && isScoreNote(now)) openEditForExisting(now, event);
  });
  return pin;
}

const isDown = (): boolean => geometry.scrollMode === "vertical";

function drag(id: string, press: PointerPlace) {
  const from = readScoreGrid()?.worldAt(press);
  const group = beginGroupMove(id);
  return {
    move(pointer: PointerPlace): void {
      const to = readScoreGrid()?.worldAt(pointer);
      if (from && to) group.move({ x: to.x - from.x, y: to.y - from.y });
    },
    end: group.end,
  };
}

/** The hand holds the end of the bar that says for how long the note plays. */
function stretch(id: string, pin: HTMLElement) {
  const letGo = annotations.hold([id]);
  let extent: number | null = null;
  return {
    move(pointer: PointerPlace): void {
      const note = annotations.get(id);
      const to = readScoreGrid()?.worldAt(pointer);
      if (!note || !isScoreNote(note) || !to) return;
      const { x, y } = note.placement;
      extent = Math.max(SHORTEST_EXTENT, isDown() ? to.y - y : to.x - x);
      positionAnnotation(pin, { ...note.placement, extent });
    },
    end(isCancelled: boolean): void {
      letGo();
      const note = annotations.get(id);
      if (!note || !isScoreNote(note) || extent === null) return;
      const placement = { ...note.placement, extent };
      if (isCancelled) positionAnnotation(pin, note.placement);
      else annotations.batch(() => annotations.change(id, { placement }));
    },
  };
}

joinGroupMoves((ids) => {
  const moved = [...ids].flatMap((id) => {
    const note = annotations.get(id);
    const pin = getPinById(id);
    return note && pin && isScoreNote(note) ? [{ id, pin, start: note.placement }] : [];
  });
  const letGo = annotations.hold(moved.map(({ id }) => id));
  let by = { x: 0, y: 0 };
  const shifted = (start: NotePlacement) => ({ ...start, x: start.x + by.x, y: start.y + by.y });
  return {
    move(next) {
      by = next;
      for (const { pin, start } of moved) positionAnnotation(pin, shifted(start));
    },
    end(isCancelled) {
      letGo();
      if (isCancelled) by = { x: 0, y: 0 };
      for (const { pin, start } of moved) positionAnnotation(pin, shifted(start));
      if (isCancelled) return;
      annotations.batch(() => {
        for (const { id, start } of moved) annotations.change(id, { placement: shifted(start) });
      });
    },
  };
});

watchLayout(() => {
  const grid = unmeasured.size > 0 ? readScoreGrid() : null;
  if (!grid) return undefined;
  for (const id of unmeasured) {
    const box = getPinById(id)?.getBoundingClientRect();
    if (box?.width === 0) continue;
    if (box) written.set(id, (isDown() ? box.height : box.width) / grid.scale);
    else written.delete(id);
    unmeasured.delete(id);
  }
  return undefined;
});

onSelection(() => {
  for (const { id } of annotations.items()) {
    getPinById(id)?.classList.toggle("vlm-anno-selected", selection.has(id));
  }
});
