import { makeScope } from "../../core/scope.ts";
import { type PointerGesture, watchHold } from "../../ui/drag.ts";
import { annotations, type Stroke } from "../annotations.ts";
import { chooseGroup, chosenGroups, toggleGroup } from "./chosenGroups.ts";
import { inkOverlay, isOnScore, readInk } from "./drawnStrokes.ts";
import { moveChosen } from "./moveGroups.ts";
import { nearestStroke } from "./nearestStroke.ts";
import { openStroke } from "./openStroke.ts";
import { inkTool } from "./tools.ts";

const HOVER = "vlm-drawing-hover";

/** How far beside a thin line a press may be, in px. */
const REACH = 5;
const REACH_OF_FINGER = 14;

/** Takes the presses on ink; with a tool in the hand, those beside it as well. */
export function watchInk(): void {
  watchHold(inkOverlay, makeScope(), take);
  inkOverlay.addEventListener("pointerover", ({ target }) => {
    const group = target instanceof SVGPathElement ? target.dataset.groupId : "";
    for (const path of inkOverlay.querySelectorAll<SVGPathElement>("path")) {
      path.classList.toggle(
        HOVER,
        Boolean(group) && inkTool() !== "eraser" && path.dataset.groupId === group,
      );
    }
  });
}

function take(press: PointerEvent): PointerGesture | null {
  const tool = inkTool();
  // While notes and sounds are edited, the pen moves the ink that it comes down on.
  const stroke = strokeAt(
    press,
    tool === "draw" ? 0 : press.pointerType === "touch" ? REACH_OF_FINGER : REACH,
  );
  if (tool === "draw" && !stroke) return openStroke(press);
  if (tool === "eraser") {
    if (stroke) annotations.batch(() => annotations.remove(stroke.id));
    return null;
  }
  const group = stroke?.stroke.groupId;
  if (group && press.shiftKey) toggleGroup(group);
  else if (!group || !chosenGroups.has(group)) chooseGroup(group);
  return group ? moveChosen(press) : null;
}

/** The uppermost stroke under a press, else the nearest within so many px. */
function strokeAt({ clientX, clientY }: PointerEvent, reach: number): Stroke | null {
  const path = document.elementFromPoint(clientX, clientY);
  const item = path instanceof SVGPathElement && annotations.get(path.dataset.strokeId ?? "");
  if (item && isOnScore(item)) return item;
  const ink = reach > 0 ? readInk() : null;
  if (!ink) return null;
  const strokes = annotations.items().filter(isOnScore);
  return nearestStroke(strokes, ink.at({ clientX, clientY }), reach * ink.unitsPerPx);
}
