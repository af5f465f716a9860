import { makeScope } from "../../core/scope.ts";
import { type PointerGesture, watchHold } from "../../ui/drag.ts";
import { annotations, type Stroke } from "../annotations.ts";
import { chooseGroup, chosenGroups, toggleGroup } from "./chosenGroups.ts";
import { inkOverlay, isScoreInk, readInk } from "./drawnStrokes.ts";
import { makeGlow } from "./glow.ts";
import { moveChosen } from "./moveGroups.ts";
import { nearestStroke } from "./nearestStroke.ts";
import { openStroke } from "./openStroke.ts";
import { currentGroup, inkTool } from "./tools.ts";

const HOVER = "vlm-drawing-hover";
const light = makeGlow(3, 0.5);
/** The group under the pointer. */
let hovered = "";

/** How far beside a thin line a press may be, in px. */
const REACH = 5;
const REACH_OF_FINGER = 14;

/** Takes the presses on ink; with a tool in the hand, those beside it as well. */
export function watchInk(): void {
  watchHold(inkOverlay, makeScope(), take);
  inkOverlay.addEventListener("pointerover", ({ target }) => lightUp(groupAt(target)));
  inkOverlay.addEventListener("pointerout", ({ relatedTarget }) => lightUp(groupAt(relatedTarget)));
  // What is lit may have been moved or removed.
  annotations.onChange(() => hovered && lightUp(hovered));
}

function groupAt(target: EventTarget | null): string {
  const isInk = target instanceof SVGPathElement && inkOverlay.contains(target);
  const group = (isInk && inkTool() !== "eraser" && target.dataset.groupId) || "";
  return isBeingWritten(group) ? "" : group;
}

/** Shows what a press would move. */
function lightUp(group: string): void {
  if (!group && !hovered) return;
  hovered = group;
  for (const path of inkOverlay.querySelectorAll(`.${HOVER}`)) path.classList.remove(HOVER);
  const ofGroup = `[data-group-id="${CSS.escape(group)}"]`;
  const paths = group ? [...inkOverlay.querySelectorAll<SVGPathElement>(ofGroup)] : [];
  for (const path of paths) path.classList.add(HOVER);
  light.show(paths);
}

/** Whether a group is still being written: the bar of an "H" begins on a line that the pen has just drawn. */
function isBeingWritten(group: string): boolean {
  return inkTool() === "draw" && group === currentGroup();
}

function take(press: PointerEvent): PointerGesture | null {
  const tool = inkTool();
  // While notes and sounds are edited, the pen moves earlier ink that it comes down on.
  const stroke = strokeAt(
    press,
    tool === "draw" ? 0 : press.pointerType === "touch" ? REACH_OF_FINGER : REACH,
  );
  if (tool === "draw" && (!stroke || isBeingWritten(stroke.stroke.groupId))) return openStroke(press);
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
  if (item && isScoreInk(item)) return item;
  const ink = reach > 0 ? readInk() : null;
  if (!ink) return null;
  const strokes = annotations.items().filter(isScoreInk);
  return nearestStroke(strokes, ink.at({ clientX, clientY }), reach * ink.unitsPerPx);
}
