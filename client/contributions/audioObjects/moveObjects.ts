/*
 * Gives group moves their hand for audio objects: one outline for each live object among the ids,
 * shifted while the pointer moves, and one write of the new places at the end. Ids without a live
 * object are passed over.
 */
import { boxOf } from "../../score/boxes/boxOf.ts";
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { inHandyUnits } from "../handyUnit.ts";
import type { Point } from "../scorePoints.ts";
import { joinGroupMoves } from "../selection.ts";
import { audioObjects } from "./audioObjects.ts";
import { liveObject, objectGround } from "./drawObjects.ts";

/** Moves the outlines of objects with the hand. The objects stay where the playhead meets them until it lets go. */
joinGroupMoves((ids) => {
  const moved = [...ids].flatMap((id) => {
    const live = liveObject(id);
    if (!live) return [];
    const { width, height } = boxOf(live.body);
    const outline = svgElement("rect", { class: "vlm-audio-preview", width, height });
    return [{ id, outline, start: live.object.placement }];
  });
  const show = (by: Point) => {
    for (const { outline, start } of moved)
      setAttributes(outline, { x: inHandyUnits(start.x + by.x), y: inHandyUnits(start.y + by.y) });
  };
  // The whole way since the press, not since the last move, so each move replaces it.
  let by: Point = { x: 0, y: 0 };
  return {
    move(next) {
      by = next;
      show(by);
      // The outlines enter the drawing with the first move, and again if they have been taken out
      // of it since.
      if (moved[0]?.outline.isConnected === false)
        objectGround.append(...moved.map(({ outline }) => outline));
    },
    end(isCancelled) {
      for (const { outline } of moved) outline.remove();
      if (isCancelled || (by.x === 0 && by.y === 0)) return;
      // One batch makes one step to undo. The placement is read anew, so a change to its other
      // fields during the drag is kept, and an object removed meanwhile is skipped.
      audioObjects.batch(() => {
        for (const { id, start } of moved) {
          const placement = audioObjects.get(id)?.placement;
          if (placement)
            audioObjects.change(id, { placement: { ...placement, x: start.x + by.x, y: start.y + by.y } });
        }
      });
    },
  };
});
