import { makeTapPair } from "../transport/gestures/gestureZones.ts";
import { hasTravelled, type PointerPlace } from "../ui/drag.ts";
import { isEditing } from "./editMode.ts";

/** Px between two taps of one finger. */
const APART = 30;
/** Ms in which a browser that knows double taps has said so. */
const PATIENCE = 60;

interface Press extends PointerPlace {
  readonly pointerId: number;
}

/** In the edit mode, a finger's double tap is a double click, also where the browser keeps it to itself. */
export function initDoubleTaps(): void {
  const taps = makeTapPair();
  // Places alone: an event would keep what it met, and with it the drawing of a project that has been left.
  let press: Press | null = null;
  let first: PointerPlace | null = null;
  let isTold = false;
  const always = { capture: true, passive: true };

  addEventListener(
    "pointerdown",
    ({ pointerType, isPrimary, pointerId, clientX, clientY }) => {
      press = pointerType === "touch" && isPrimary && isEditing() ? { pointerId, clientX, clientY } : null;
    },
    always,
  );
  addEventListener(
    "pointerup",
    (event) => {
      const { target, clientX, clientY, timeStamp } = event;
      if (event.pointerId !== press?.pointerId || hasTravelled(press, event)) return;
      const isNear = first && Math.hypot(first.clientX - clientX, first.clientY - clientY) <= APART;
      if (!isNear) taps.forget();
      first = { clientX, clientY };
      if (!taps.isSecond(timeStamp)) return;
      isTold = false;
      setTimeout(() => {
        const tap = new MouseEvent("dblclick", { bubbles: true, cancelable: true, clientX, clientY });
        if (!isTold && isEditing()) target?.dispatchEvent(tap);
      }, PATIENCE);
    },
    always,
  );
  addEventListener(
    "dblclick",
    () => {
      isTold = true;
    },
    always,
  );
}
