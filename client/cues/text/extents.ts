import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";
import { onRelocate, type RelocateCause } from "../../transport/relocate.ts";
import { isOver } from "./placement.ts";

interface Extent {
  readonly element: Element;
  isInside: boolean;
  /** `isEvent`: the playhead has come there by playing or by this performer's hand. */
  enter(isEvent: boolean): void;
  leave(): void;
}

/** Moves that bring this screen to where the others are already. */
const CATCHING_UP: ReadonlySet<RelocateCause> = new Set(["restore", "room jump", "room pause", "room clock"]);

const extents = new Set<Extent>();
/** Elements seen for the first time, and all of them after such a move. */
let arrivals = new WeakSet<Extent>();

/** Tells when the playhead comes over an element and when it leaves it, until the scope ends. */
export function watchExtent(element: Element, scope: Scope, answers: Pick<Extent, "enter" | "leave">): void {
  const extent: Extent = { element, isInside: false, ...answers };
  extents.add(extent);
  arrivals.add(extent);
  scope.add(() => extents.delete(extent));
}

watchLayout(() => {
  const playhead = extents.size > 0 ? document.getElementById("playhead") : null;
  // Behind a page nothing is entered or left.
  if (!playhead || pageView.pageState.mode === "page") return undefined;
  const line = playhead.getBoundingClientRect();
  const isVertical = geometry.scrollMode === "vertical";
  const known = arrivals;
  arrivals = new WeakSet();
  const changed = [...extents].filter((extent) => {
    const { element, isInside } = extent;
    return isOnScore(element) && isOver(line, element.getBoundingClientRect(), isVertical) !== isInside;
  });
  return () => {
    for (const extent of changed) {
      extent.isInside = !extent.isInside;
      if (extent.isInside) extent.enter(!known.has(extent));
      else extent.leave();
    }
  };
});
onRelocate(({ cause }) => {
  if (CATCHING_UP.has(cause)) arrivals = new WeakSet(extents);
});
