import type { Scope } from "../core/scope.ts";
import { cueEditor } from "../state/cueEditor.ts";
import { hasTravelled } from "./drag.ts";
import { keepPresses } from "./ownPresses.ts";

const LONG_PRESS_MS = 500;

export interface PressAnswers {
  /** The press was let go where it began. */
  click(event: PointerEvent): void;
  /** The press has lasted a while; answering true uses it up, so that its end is no click. */
  hold?(): boolean;
}

/** Lets a performer click an element of the score until the scope ends, but not while the cue editor has the clicks. */
export function watchPresses(area: Element, scope: Scope, answers: PressAnswers): void {
  keepPresses(area, scope, "1");
  area.addEventListener(
    "pointerdown",
    (event) => {
      if (!(event instanceof PointerEvent) || event.button !== 0 || cueEditor.dslInspectorActive) return;
      // What moves away from under a mouse stays pressed. Fingers hold on by themselves.
      if (event.isTrusted && event.target instanceof Element) event.target.setPointerCapture(event.pointerId);
      followPress(area, event, answers);
    },
    { signal: scope.signal },
  );
}

function followPress(area: Element, start: PointerEvent, { click, hold }: PressAnswers): void {
  const press = new AbortController();
  const { signal } = press;
  let isUsedUp = false;
  const timer = setTimeout(() => {
    isUsedUp = hold?.() ?? false;
    // What this has opened may lie under the finger, and would get the click of its end.
    if (isUsedUp && start.pointerType === "touch")
      area.addEventListener("touchend", (event) => event.preventDefault(), { once: true });
  }, LONG_PRESS_MS);
  signal.addEventListener("abort", () => clearTimeout(timer));

  const end = (event: Event) => {
    if (event instanceof PointerEvent && event.pointerId === start.pointerId) press.abort();
  };
  document.addEventListener("pointerup", end, { signal });
  document.addEventListener("pointercancel", end, { signal });
  document.addEventListener("pointermove", (event) => hasTravelled(start, event) && end(event), { signal });
  area.addEventListener(
    "pointerup",
    (event) => {
      if (!(event instanceof PointerEvent) || event.pointerId !== start.pointerId) return;
      press.abort();
      if (cueEditor.dslInspectorActive) return;
      event.stopPropagation();
      if (!isUsedUp) click(event);
    },
    { signal },
  );
}
