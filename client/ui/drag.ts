import type { Scope } from "../core/scope.ts";

/** Shorter travel, in px, is a click, and the cue on the same element gets it. */
const CLICK_TRAVEL = 6;

/** Where a pointer is in the window, in px. */
export interface PointerPlace {
  readonly clientX: number;
  readonly clientY: number;
}

export interface DragGesture {
  readonly move: (pointer: PointerPlace) => void;
  readonly end: () => void;
}

type Begin = (press: PointerPlace) => DragGesture;

/** Whether a press that has come this far is a drag, and no longer a click. */
export function hasTravelled(press: PointerPlace, now: PointerPlace): boolean {
  return (
    Math.max(Math.abs(now.clientX - press.clientX), Math.abs(now.clientY - press.clientY)) >= CLICK_TRAVEL
  );
}

/** Lets one pointer at a time drag an element; `begin` is called once a press has become a drag. */
export function watchDrag(element: GlobalEventHandlers, scope: Scope, begin: Begin): void {
  let pressed = false;
  element.addEventListener(
    "pointerdown",
    (press) => {
      if (pressed || press.button !== 0) return;
      pressed = true;
      followPress(press, scope.child(), begin, () => {
        pressed = false;
      });
    },
    { signal: scope.signal },
  );
}

/** A fast pointer leaves a small element at once, so the window is listened to. */
function followPress(press: PointerEvent, scope: Scope, begin: Begin, release: () => void): void {
  const options = { capture: true, signal: scope.signal };
  let gesture: DragGesture | null = null;

  const move = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    if (!gesture && !hasTravelled(press, event)) return;
    gesture ??= begin(press);
    gesture.move(event);
  };
  const end = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    scope.dispose();
    release();
    if (!gesture) return;
    gesture.end();
    swallowClick();
  };
  addEventListener("pointermove", move, options);
  addEventListener("pointerup", end, options);
  addEventListener("pointercancel", end, options);
}

/** The click that ends a drag is none on the cue. It comes in the same moment, or not at all. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopImmediatePropagation();
  addEventListener("click", swallow, { capture: true });
  setTimeout(() => removeEventListener("click", swallow, { capture: true }));
}
