import { startFrames } from "../core/frame.ts";
import { pauseDismissClickHandler } from "../cues/pause/pauseCue.ts";
import { setupStopwatchFullscreenToggle } from "../cues/timers/stopwatchPanel.ts";
import { refuseBrowserGestures } from "../score/refuseBrowserGestures.ts";
import { watchForBars } from "../transport/bars/revealBars.ts";
import { initSeekBarListeners } from "../transport/bars/seekBar.ts";
import { initBars } from "../transport/bars/transportUI.ts";
import { initGestureZonesOverlay } from "../transport/gestures/gestureZonesOverlay.ts";
import { initTransportTouch } from "../transport/gestures/transportTouch.ts";
import { togglePlayButton } from "../transport/playState.ts";

/** Puts the score into the performer's hands: all that plays it, moves it and shows it. */
export function initTransport(): void {
  togglePlayButton();
  setupStopwatchFullscreenToggle();
  pauseDismissClickHandler();
  initSeekBarListeners();
  initTransportTouch();
  refuseBrowserGestures();
  initBars();
  watchForBars();
  initGestureZonesOverlay();
}

/** The conductor's window: the room's transport, and no score. */
export function initTransportView(): void {
  togglePlayButton();
  setupStopwatchFullscreenToggle();
  pauseDismissClickHandler();
  initSeekBarListeners();
  startFrames();
}
