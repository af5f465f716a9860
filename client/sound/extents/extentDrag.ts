import { cueEditor } from "../../state/cueEditor.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { followDrag } from "../../ui/drag.ts";
import { placeInParent } from "./extentLine.ts";

/** Dragged no shorter than this, in units of the element's parent. */
const SHORTEST = 5;
/** An end let go this close to the element takes the extent away. */
const SNAP = 10;

export interface ExtentDrag {
  /** The extent follows the hand. */
  move(extent: number): void;
  /** The hand has let go; null when no extent is left. */
  end(extent: number | null): void;
}

/** Lets the bar at a line's end be dragged while the cue editor is on. */
export function watchExtentDrag(handle: SVGElement, element: Element, { move, end }: ExtentDrag): void {
  handle.addEventListener("pointerdown", (press) => {
    if (!cueEditor.dslInspectorActive) return;
    press.preventDefault();
    press.stopPropagation();
    followDrag(press, scopeOf(element).child(), () => {
      let extent = 0;
      return {
        move({ clientX, clientY }) {
          // Looked up each time: the score may scroll on under the hand.
          const place = placeInParent(element);
          if (!place) return;
          const pointer = place.toParent.transformPoint({ x: clientX, y: clientY });
          extent = Math.max(SHORTEST, pointer.x - place.left);
          move(extent);
        },
        end() {
          const place = placeInParent(element);
          const width = place ? place.right - place.left : 0;
          end(width > 0 && extent <= width + SNAP ? null : Math.round(extent * 10) / 10);
        },
      };
    });
  });
}
