import { nudgePan } from "../../score/scoreZoom.ts";
import { geometry } from "../../state/geometry.ts";
import { isEditingScore, modes } from "../../state/modes.ts";
import { transport } from "../../state/transport.ts";
import { holdPlayhead, letGo } from "../jumps/seek.ts";
import { slide } from "../jumps/slide.ts";
import { stopGlide } from "./glide.ts";
import { handling } from "./handling.ts";
import { endScrub, scrubTo } from "./scrub.ts";
import { isControl } from "./takenTargets.ts";
import { wheelIntent } from "./wheelIntent.ts";
import { zoomAt } from "./zoomAndPan.ts";

/** A wheel that has not turned for this long, in ms, has been let go. */
const IDLE_MS = 140;

/** A step of so many px comes from a wheel that turns in notches: the score slides there, so that the eye can follow. */
const NOTCH_PX = 40;
const NOTCH_MS = 80;

/** What a wheel that turns over it belongs to. */
const SCROLLING = "textarea, [data-audio-object-id]";

let letGoTimer: ReturnType<typeof setTimeout> | undefined;

/** Lets wheels and touchpads over the score move, pan and zoom it. */
export function watchWheel(container: HTMLElement): void {
  container.addEventListener("wheel", turn, { passive: false });
}

function turn(event: WheelEvent): void {
  const { clientX, clientY, target } = event;
  const vertical = geometry.scrollMode === "vertical";
  const { clientWidth = 0, clientHeight = 0 } = geometry.scoreContainer ?? {};
  const intent = wheelIntent(event, {
    isTaken: isControl(target) || (target instanceof Element && target.closest(SCROLLING) !== null),
    isEditing: isEditingScore(),
    isLocked: modes.transportControlsDisabled || !geometry.scoreWidth,
    along: vertical ? clientHeight : clientWidth,
    across: vertical ? clientWidth : clientHeight,
  });
  if (intent.type === "none") return;
  event.preventDefault();
  if (intent.type === "zoom") zoomAt(intent.factor, vertical ? clientX : clientY);
  else if (intent.type === "pan") nudgePan(intent.px);
  else seekBy(intent.px);
}

function seekBy(px: number): void {
  holdPlayhead("wheel");
  // A gliding score is taken over as it is.
  if (stopGlide()) letGo("score");
  const x = transport.playheadX + (px / (geometry.localScale || 1)) * handling.wheelSeekSensitivity;
  if (Math.abs(px) < NOTCH_PX) scrubTo(x);
  else slide(() => scrubTo(x), NOTCH_MS);
  clearTimeout(letGoTimer);
  letGoTimer = setTimeout(() => endScrub("wheel"), IDLE_MS);
}
