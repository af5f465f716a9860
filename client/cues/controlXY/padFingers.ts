import type { Scope } from "../../core/scope.ts";
import { takeInHand } from "../../presets/hands.ts";
import {
  followPointer,
  hasTravelled,
  type PointerGesture,
  type PointerPlace,
  watchHold,
} from "../../ui/drag.ts";
import { keepPresses } from "../../ui/ownPresses.ts";
import { showMuteSwitch } from "./muteSwitch.ts";
import { type PadField, pointUnder } from "./padField.ts";
import type { PadHandle } from "./padHandle.ts";

/** A press no longer than this, and without a drag, is a tap. */
const TAP_MS = 250;
const ACTIVE = "controlxy-handle--active";
/** Half of what a finger covers, in px. */
const FINGER = 22;

interface Pad {
  readonly uid: string;
  readonly bounds: Element;
  readonly field: PadField;
  readonly handles: readonly PadHandle[];
  /** Called after each move of a hand. */
  readonly moved: (handle: PadHandle) => void;
}

/** What a finger can take. */
interface Hold {
  readonly element: SVGGraphicsElement;
  readonly take: (press: PointerEvent) => PointerGesture | null;
}

/** Lets each finger move or turn a handle of its own. */
export function watchFingers({ uid, bounds, field, handles, moved }: Pad, scope: Scope): void {
  const holds: Hold[] = [];
  const held = new Set<PadHandle>();
  let lastTouched: PadHandle | null = null;

  /** Null while another finger has the handle, by its point or by what turns it, here or on another device. */
  function hold(handle: PadHandle, element: Element, follow: (finger: DOMPoint) => void) {
    const letGo = held.has(handle) ? null : takeInHand({ kind: "xy", uid, handleId: handle.id });
    if (!letGo) return null;
    held.add(handle);
    element.classList.add(ACTIVE);
    const move = (finger: PointerPlace) => {
      const point = pointUnder(finger, field);
      if (!point) return;
      follow(point);
      moved(handle);
    };
    const end = () => {
      letGo();
      held.delete(handle);
      element.classList.remove(ACTIVE);
    };
    return { move, end };
  }

  function touch(handle: PadHandle, press: PointerEvent, ofSwitch: SwitchOf) {
    const gesture = hold(handle, handle.touch.element, handle.pullTo);
    if (!gesture) return null;
    lastTouched?.label?.classList.remove("last-touched");
    lastTouched = handle;
    handle.label?.classList.add("dragging");
    ofSwitch.expect(() => !held.has(handle));
    gesture.move(press);
    return {
      move(finger: PointerPlace) {
        if (hasTravelled(press, finger)) ofSwitch.forget();
        gesture.move(finger);
      },
      end() {
        gesture.end();
        handle.label?.classList.remove("dragging");
        handle.label?.classList.add("last-touched");
      },
    };
  }

  for (const handle of handles) {
    const { element } = handle.touch;
    const ofSwitch = switchOf(uid, handle, scope);
    holds.push({ element, take: (press) => touch(handle, press, ofSwitch) });
    const hover = (isOver: boolean) => () =>
      handle.label?.classList.toggle("hovered", isOver && !held.has(handle));
    element.addEventListener("pointerenter", hover(true), { signal: scope.signal });
    element.addEventListener("pointerleave", hover(false), { signal: scope.signal });
    const knob = handle.knob?.movable.element;
    if (!knob) continue;
    holds.push({
      element: knob,
      take(press) {
        const gesture = hold(handle, knob, handle.turnTo);
        gesture?.move(press);
        return gesture;
      },
    });
  }
  for (const { element, take } of holds) watchHold(element, scope, take);
  guardBounds(bounds, holds, scope);
}

interface SwitchOf {
  /** Shows the switch if the press turns out to have been a tap. */
  expect(isLetGo: () => boolean): void;
  forget(): void;
}

function switchOf(uid: string, handle: PadHandle, scope: Scope): SwitchOf {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let shown: Scope | null = null;
  const forget = () => clearTimeout(timer);
  scope.add(forget);
  return {
    forget,
    expect(isLetGo) {
      forget();
      timer = setTimeout(() => {
        if (!isLetGo()) return;
        shown?.dispose();
        shown = scope.child();
        showMuteSwitch(uid, handle, shown);
      }, TAP_MS);
    },
  };
}

/** Keeps presses beside a pad's handles from the score and the rest below. A finger near a small handle means that one. */
function guardBounds(bounds: Element, holds: readonly Hold[], scope: Scope): void {
  keepPresses(bounds, scope, "drag");
  bounds.classList.add("controlxy-bounds");
  scope.add(() => bounds.classList.remove("controlxy-bounds"));
  for (const type of ["pointerdown", "mousedown", "touchstart"])
    bounds.addEventListener(
      type,
      (event) => {
        const { target } = event;
        if (target instanceof Node && holds.some(({ element }) => element.contains(target))) return;
        event.stopPropagation();
        event.preventDefault();
        if (!(event instanceof PointerEvent) || event.pointerType !== "touch") return;
        const gesture = holdUnder(event, holds)?.take(event);
        if (gesture) followPointer(event, scope.child(), gesture);
      },
      { capture: true, passive: false, signal: scope.signal },
    );
}

/** The nearest one of which a finger covers the middle. */
function holdUnder({ clientX, clientY }: PointerPlace, holds: readonly Hold[]): Hold | null {
  const all = holds.map((hold) => {
    const { x, y, width, height } = hold.element.getBoundingClientRect();
    return { hold, distance: Math.hypot(x + width / 2 - clientX, y + height / 2 - clientY) };
  });
  const nearest = all.sort((one, other) => one.distance - other.distance)[0];
  return nearest && nearest.distance <= FINGER ? nearest.hold : null;
}
