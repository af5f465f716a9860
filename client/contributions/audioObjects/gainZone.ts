/*
 * Opens an object's gain fader when someone taps in the space near it. The press only picks the
 * nearest object; whether it was a tap shows at the release, so the press itself is never held
 * back from the score.
 */
import { hasTravelled, type PointerPlace } from "../../ui/drag.ts";
import { isEditing, onEditMode } from "../editMode.ts";
import { type LiveObject, liveObjects } from "./drawObjects.ts";
import { closeGainPanel, toggleGainPanel } from "./gainPanel.ts";

/** Px to the left of an object, above it and below it. */
const REACH = 60;

/** A tap beside an object opens its fader. A hand that begins there still moves the score. */
export function initGainZone(): void {
  document.getElementById("scoreContainer")?.addEventListener("pointerdown", (press) => {
    if (isEditing() || press.button !== 0 || !press.isPrimary) return;
    if (
      press.target instanceof Element &&
      press.target.closest("[data-audio-object-id], [data-cue-clickable]")
    )
      return;
    const nearest = nearestObject(press);
    if (!nearest) return;
    // One controller for each press, so that its two listeners go together.
    const listening = new AbortController();
    const { signal } = listening;
    const end = (event: PointerEvent) => {
      // Another finger's release must not end this one.
      if (event.pointerId !== press.pointerId) return;
      listening.abort();
      if (event.type === "pointerup" && !hasTravelled(press, event)) toggleGainPanel(nearest);
    };
    // On the window and in the capture phase, so that a release outside the score still arrives.
    addEventListener("pointerup", end, { signal, capture: true });
    addEventListener("pointercancel", end, { signal, capture: true });
  });
}

function nearestObject({ clientX: x, clientY: y }: PointerPlace): LiveObject | null {
  let best: LiveObject | null = null;
  let least = REACH;
  for (const shown of liveObjects()) {
    // An object without a fader strip does not open one either.
    if (shown.object.trigger.playback?.gainFader === false) continue;
    const { left, right, top, bottom, width, height } = shown.body.getBoundingClientRect();
    // Without any size it is not being displayed.
    if (width === 0 && height === 0) continue;
    const isBeside = y >= top && y <= bottom;
    const isAboveOrBelow = x >= left && x <= right;
    // For an object from 200 to 300 px across and 100 to 150 px down, a press at 170, 120 is 30 px
    // away. Negative distances are skipped, so a press to its right does not count.
    const distances = [isBeside ? left - x : -1, ...(isAboveOrBelow ? [top - y, y - bottom] : [])];
    for (const distance of distances) {
      // On equal distances the earlier object stays; exactly 60 px is still within reach.
      if (distance < 0 || distance > least || (best && distance === least)) continue;
      best = shown;
      least = distance;
    }
  }
  return best;
}

onEditMode(closeGainPanel);
