import { makeTapPair } from "../../transport/gestures/gestureZones.ts";
import { hasTravelled } from "../../ui/drag.ts";

/** Ms between two taps, at most. */
const APART = 399;

/**
 * Takes every touch on a sheet, and calls `open` when somebody means it: two taps on the button, each by one finger
 * that stays where it is. A palm comes with several points, a sleeve wipes, and drops bounce.
 */
export function watchOwnerTaps(sheet: HTMLElement, button: HTMLElement, open: () => unknown): void {
  const taps = makeTapPair(APART);
  let finger: Touch | undefined;
  let isTap = true;
  const taken = { passive: false };

  sheet.addEventListener(
    "touchstart",
    (event) => {
      finger = event.touches[0];
      isTap = event.touches.length <= 1;
      // Browsers make clicks of touches. Buttons need theirs.
      if (!(event.target instanceof Element && event.target.closest(".lock-btn"))) event.preventDefault();
    },
    taken,
  );
  sheet.addEventListener(
    "touchmove",
    (event) => {
      event.preventDefault();
      const now = event.touches[0];
      if (finger && now && hasTravelled(finger, now)) isTap = false;
    },
    taken,
  );
  button.addEventListener(
    "touchend",
    (event) => {
      // Else the browser's own double click would open for whatever has touched.
      event.preventDefault();
      if (!isTap) taps.forget();
      else if (taps.isSecond(event.timeStamp)) open();
    },
    taken,
  );
  button.addEventListener("dblclick", open);
  sheet.addEventListener("contextmenu", (event) => event.preventDefault());
}
