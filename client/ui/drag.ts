import type { Scope } from "../core/scope.ts";
import { keepPresses } from "./ownPresses.ts";

/** Shorter travel, in px, is a click, and the cue on the same element gets it. */
const CLICK_TRAVEL = 6;

/** Where a pointer is in the window, in px. */
export interface PointerPlace {
  readonly clientX: number;
  readonly clientY: number;
}

export interface DragGesture {
  move(pointer: PointerPlace): void;
  /** Cancelled when the system takes the pointer away, or the scope ends under the hand. */
  end(isCancelled: boolean): void;
}

/** For those who ask more of a pointer than its place, such as its pressure. */
export interface PointerGesture {
  move(pointer: PointerEvent): void;
  end(isCancelled: boolean): void;
}

/** Called once a press has become a drag, with the place where it began. */
export type BeginDrag = (press: PointerPlace) => DragGesture;

/** Whether a press that has come this far is a drag, and no longer a click. */
export function hasTravelled(press: PointerPlace, now: PointerPlace): boolean {
  return (
    Math.max(Math.abs(now.clientX - press.clientX), Math.abs(now.clientY - press.clientY)) >= CLICK_TRAVEL
  );
}

/** Of areas that lie in each other, the innermost takes a press. */
const takenPresses = new WeakSet<Event>();

/** Lets one pointer at a time drag an area. The score's own gestures leave it alone. */
export function watchDrag(area: GlobalEventHandlers & Element, scope: Scope, begin: BeginDrag): void {
  keepPresses(area, scope, "drag");
  let press: Scope | null = null;
  area.addEventListener(
    "pointerdown",
    (event) => {
      if (event.button !== 0 || takenPresses.has(event)) return;
      takenPresses.add(event);
      if (press?.signal.aborted === false) return;
      press = scope.child();
      followDrag(event, press, begin);
    },
    { signal: scope.signal },
  );
}

/** Follows one press wherever it goes, for an area that does not take every press. The scope ends with the press. */
export function followDrag(press: PointerEvent, scope: Scope, begin: BeginDrag): void {
  let gesture: DragGesture | null = null;
  followPointer(press, scope, {
    move(pointer) {
      if (!gesture && !hasTravelled(press, pointer)) return;
      gesture ??= begin(press);
      gesture.move(pointer);
    },
    end(isCancelled) {
      gesture?.end(isCancelled);
      if (gesture && !isCancelled) swallowClick();
    },
  });
}

/**
 * Lets a handle be held: it follows from the very press, and the pointer is its own until it is let go. Each finger
 * holds one. Null for a press that has no use here.
 */
export function watchHold(
  handle: GlobalEventHandlers & Element,
  scope: Scope,
  take: (press: PointerEvent) => PointerGesture | null,
): void {
  keepPresses(handle, scope, "drag");
  handle.addEventListener(
    "pointerdown",
    (press) => {
      if (press.button !== 0) return;
      press.preventDefault();
      press.stopPropagation();
      const gesture = take(press);
      if (!gesture) return;
      // A script's press belongs to no pointer.
      if (press.isTrusted) handle.setPointerCapture(press.pointerId);
      followPointer(press, scope.child(), gesture);
    },
    { signal: scope.signal },
  );
  // It belongs to the press.
  handle.addEventListener("click", (event) => event.stopPropagation(), { signal: scope.signal });
}

/** Follows a pointer from the very press. It leaves a small element at once, so the window is listened to. */
export function followPointer(press: PointerEvent, scope: Scope, gesture: PointerGesture): void {
  let isOver = false;
  const end = (isCancelled: boolean) => {
    if (isOver) return;
    isOver = true;
    scope.dispose();
    gesture.end(isCancelled);
  };
  const on = (type: "pointermove" | "pointerup" | "pointercancel", listener: (event: PointerEvent) => void) =>
    addEventListener(type, (event) => event.pointerId === press.pointerId && listener(event), {
      capture: true,
      signal: scope.signal,
    });
  on("pointermove", gesture.move);
  on("pointerup", () => end(false));
  on("pointercancel", () => end(true));
  scope.add(() => end(true));
}

/** The click that ends a drag is none on the cue. It comes in the same moment, or not at all. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopImmediatePropagation();
  addEventListener("click", swallow, { capture: true });
  setTimeout(() => removeEventListener("click", swallow, { capture: true }));
}
