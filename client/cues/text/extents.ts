import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { boxOnScreen } from "../../score/svgCoords.ts";
import { isOnScore } from "../../score/worldCoords.ts";
import { geometry } from "../../state/geometry.ts";
import { pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { onRelocate, type RelocateCause } from "../../transport/jumps/relocate.ts";
import { isOver } from "./placement.ts";
import { takeTurns } from "./takeTurns.ts";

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
const someOf = takeTurns(12);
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
  // Behind a page or the loader nothing is entered or left.
  if (!playhead || !project._projectLoaded || pageView.pageState.mode === "page") return undefined;
  const line = playhead.getBoundingClientRect();
  const isVertical = geometry.scrollMode === "vertical";
  const seen = someOf([...extents]).map((extent) => {
    const { element } = extent;
    return {
      extent,
      isInside: isOnScore(element) && isOver(line, boxOnScreen(element), isVertical),
      isEvent: !arrivals.delete(extent),
    };
  });
  const changed = seen.filter(({ extent, isInside }) => isInside !== extent.isInside);
  return () => {
    for (const { extent, isInside, isEvent } of changed) {
      extent.isInside = isInside;
      if (isInside) extent.enter(isEvent);
      else extent.leave();
    }
  };
});
onRelocate(({ cause }) => {
  if (CATCHING_UP.has(cause)) arrivals = new WeakSet(extents);
});
