import type { Scope } from "../../core/scope.ts";
import { watchPresses } from "../../ui/presses.ts";

/** A tap that follows another within this time belongs to it. */
const DOUBLE_MS = 300;

interface TapAnswers {
  /** A finger is down, and wants to see that. */
  press(): void;
  /** Waits until no second tap can follow. */
  once(): void;
  twice(): void;
}

/** Tells single taps on an area from double ones, which never count as single ones as well. */
export function watchTaps(area: HTMLElement, scope: Scope, { press, once, twice }: TapAnswers): void {
  let last = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tap = () => {
    const now = performance.now();
    const isSecond = now - last < DOUBLE_MS;
    last = now;
    clearTimeout(timer);
    if (isSecond) twice();
    else timer = setTimeout(once, DOUBLE_MS);
  };
  watchPresses(area, scope, { click: tap });
  const { signal } = scope;
  area.addEventListener("pointerdown", press, { signal });
  area.addEventListener(
    "click",
    (event) => {
      event.stopPropagation();
      // From a script or a keyboard comes a click without a pointer.
      if (event.detail === 0) tap();
    },
    { signal },
  );
  scope.add(() => clearTimeout(timer));
}
