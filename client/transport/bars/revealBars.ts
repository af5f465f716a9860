import { cueEditor } from "../../state/cueEditor.ts";
import { menuState } from "../../state/menuState.ts";
import { isEditingScore, isEditorOpen, modes } from "../../state/modes.ts";
import { nextMark, previousMark } from "../gestures/doubleTap.ts";
import { isBottomZone, isLeftZone, isRightZone, isTopZone, makeTapPair } from "../gestures/gestureZones.ts";
import { isMusic, isTaken } from "../gestures/takenTargets.ts";
import { showControlsOnly, showTopBarOnly } from "./transportUI.ts";

/** A finger that went further, in px, has scrolled. */
const MOVE_TOLERANCE = 20;

const taps = makeTapPair();
const fingers = new Map<number, PointerEvent>();
let wereSeveral = false;
/** The last press came from a mouse: fingers and pens have their double taps. */
let isMouse = true;
/** The finger that is just lifted has called a bar. */
let hasCalled = false;

/** Brings a bar back for a double tap, or a double click, at its edge of the window. */
export function watchForBars(): void {
  addEventListener("pointerdown", press, { capture: true });
  addEventListener("pointerup", lift, { capture: true });
  addEventListener("pointercancel", ({ pointerId }) => fingers.delete(pointerId), { capture: true });
  addEventListener("touchend", keepFromBar, { capture: true, passive: false });
  addEventListener("dblclick", doubleClick);
}

function press(event: PointerEvent): void {
  isMouse = event.pointerType === "mouse";
  hasCalled = false;
  if (isMouse) return;
  wereSeveral = fingers.size > 0;
  fingers.set(event.pointerId, event);
}

function lift(event: PointerEvent): void {
  const start = fingers.get(event.pointerId);
  fingers.delete(event.pointerId);
  if (!start || wereSeveral || menuState.__velmoraMenuActive || isBusy() || !isMusic(start.target)) return;
  const { clientX, clientY } = event;
  const travel = Math.max(Math.abs(clientX - start.clientX), Math.abs(clientY - start.clientY));
  if (travel <= MOVE_TOLERANCE && taps.isSecond(event.timeStamp)) hasCalled = reveal(clientY);
}

/** Keeps the click that ends a tap from a button of the bar that has just come under the finger. */
function keepFromBar(event: TouchEvent): void {
  if (hasCalled) event.preventDefault();
  hasCalled = false;
}

function doubleClick({ clientX, clientY, target }: MouseEvent): void {
  if (!isMouse || isBusy() || !isMusic(target) || isTaken(target)) return;
  // Clicks of an editing tool take nobody to another mark.
  if (reveal(clientY) || isEditingScore() || cueEditor.dslInspectorActive) return;
  if (isLeftZone(clientX)) previousMark();
  else if (isRightZone(clientX)) nextMark();
}

/** Brings back the bar at whose edge of the window the place lies. Answers whether there is one. */
function reveal(y: number): boolean {
  if (isTopZone(y)) showTopBarOnly();
  else if (isBottomZone(y)) showControlsOnly();
  return isTopZone(y) || isBottomZone(y);
}

/** Whether something is being edited: taps and clicks are for that. */
function isBusy(): boolean {
  return modes.annotationEditMode || modes.audioObjectEditMode || isEditorOpen();
}
