import { cueEditor } from "../../state/cueEditor.ts";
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
    const drag = new AbortController();
    let extent: number | null = null;
    const follow = ({ clientX, clientY }: PointerEvent) => {
      // Looked up each time: the score may scroll on under the hand.
      const place = placeInParent(element);
      if (!place) return;
      const pointer = place.toParent.transformPoint({ x: clientX, y: clientY });
      extent = Math.max(SHORTEST, pointer.x - place.left);
      move(extent);
    };
    const finish = () => {
      drag.abort();
      if (extent === null) return;
      const place = placeInParent(element);
      const width = place ? place.right - place.left : 0;
      end(width > 0 && extent <= width + SNAP ? null : Math.round(extent * 10) / 10);
    };
    addEventListener("pointermove", follow, { signal: drag.signal });
    for (const type of ["pointerup", "pointercancel"] as const)
      addEventListener(type, finish, { signal: drag.signal });
  });
}
