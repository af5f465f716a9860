import type { PointerGesture } from "../../ui/drag.ts";
import { annotations } from "../annotations.ts";
import { chosenStrokes, selectionMarks } from "./chosenGroups.ts";
import { isScoreInk, pathOf, readInk } from "./drawnStrokes.ts";

/** A shorter movement, in units of the drawing, is a tap. */
const MOVE_THRESHOLD = 1;

/** Carries all chosen ink along with the pointer. The list hears of it when it is let go. */
export function moveChosen(press: PointerEvent): PointerGesture | null {
  const from = readInk()?.at(press);
  const ids = chosenStrokes().map(({ id }) => id);
  if (!from || ids.length === 0) return null;
  const letGo = annotations.hold(ids);
  let by = { x: 0, y: 0 };
  const show = () => {
    for (const shown of [...selectionMarks, ...ids.map(pathOf)]) {
      shown?.setAttribute("transform", `translate(${by.x} ${by.y})`);
    }
  };
  return {
    move(pointer) {
      const to = readInk()?.at(pointer);
      if (!to) return;
      by = { x: to.x - from.x, y: to.y - from.y };
      show();
    },
    end() {
      letGo();
      if (Math.max(Math.abs(by.x), Math.abs(by.y)) < MOVE_THRESHOLD) {
        by = { x: 0, y: 0 };
        return show();
      }
      annotations.batch(() => {
        for (const id of ids) {
          const item = annotations.get(id);
          if (!item || !isScoreInk(item)) continue;
          const points = item.stroke.points.map(({ x, y, p }) => ({ x: x + by.x, y: y + by.y, p }));
          annotations.change(id, { stroke: { ...item.stroke, points } });
        }
      });
    },
  };
}
