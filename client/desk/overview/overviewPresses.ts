import { makeScope } from "../../core/scope.ts";
import { getPan, getZoom, setZoom } from "../../score/scoreZoom.ts";
import { geometry } from "../../state/geometry.ts";
import { modes } from "../../state/modes.ts";
import { transport } from "../../state/transport.ts";
import { endScrub, scrubTo } from "../../transport/gestures/scrub.ts";
import { placedScore } from "../../transport/jumps/placement.ts";
import { holdPlayhead } from "../../transport/jumps/seek.ts";
import { watchHold } from "../../ui/drag.ts";
import type { Strip } from "./stripRules.ts";

/** The view is small: a drag begins sooner here than on the score. */
const DRAG_PX = 3;

/** Lets a finger move the view, or a tap take it there: along the score with the room, across it on this screen alone. */
export function watchOverviewPresses(root: HTMLElement, stripNow: () => Strip | null): void {
  let isHeld = false;
  watchHold(root, makeScope(), (press) => {
    if (isHeld || !stripNow() || modes.transportControlsDisabled) return null;
    isHeld = true;
    const from = { x: transport.playheadX, pan: getPan() };
    let isDragged = false;
    return {
      move(pointer) {
        const strip = stripNow();
        const drag = [pointer.clientX - press.clientX, pointer.clientY - press.clientY] as const;
        if (!strip || (!isDragged && Math.hypot(...drag) < DRAG_PX)) return;
        if (!isDragged) holdPlayhead("overview");
        isDragged = true;
        root.style.cursor = "grabbing";
        const [along, across] = strip.vertical ? [drag[1], drag[0]] : drag;
        scrubTo(from.x + along / strip.scale);
        panTo(strip, from.pan - toScreen(strip, across), { persist: false });
      },
      end(isCancelled) {
        isHeld = false;
        root.style.cursor = "";
        const strip = stripNow();
        if (isDragged) {
          endScrub("overview");
          setZoom(getZoom(), { quiet: true });
        } else if (strip && !isCancelled) goTo(strip, press);
      },
    };
  });

  function goTo(strip: Strip, press: PointerEvent): void {
    const { left, top } = root.getBoundingClientRect();
    const x = press.clientX - left - root.clientLeft;
    const y = press.clientY - top - root.clientTop;
    const [along, across] = strip.vertical ? [y, x] : [x, y];
    holdPlayhead("overview");
    scrubTo(transport.playheadX + (along - strip.length / 2) / strip.scale);
    endScrub("overview");
    panTo(strip, toScreen(strip, strip.breadth / 2 - across));
  }
}

/** Px of the strip as px of the score. */
const toScreen = ({ scale }: Strip, px: number) => (px / scale) * (geometry.localScale ?? 0);

/** No further than there is something to see: a score that fits into the window stays in its middle. */
function panTo(strip: Strip, pan: number, options: { persist?: boolean } = {}): void {
  const score = placedScore();
  if (!score) return;
  const window = strip.vertical ? score.windowWidth : score.windowHeight;
  const room = Math.max(0, (toScreen(strip, strip.breadth) - window) / 2);
  setZoom(getZoom(), { pan: Math.min(room, Math.max(-room, pan)), quiet: true, ...options });
}
