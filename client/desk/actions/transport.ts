/*
 * Binds playing, moving through the score and changing speed to keys and buttons. Some rows look
 * at how they were pressed: by tells a key from a button, and shiftKey keeps a page turn to this
 * device. The pedal rows also ask isPageView at each press, so the same key turns pages in page
 * view and jumps between marks in the score. What is playing or shown is read from the imported
 * state and never kept here.
 */
import { resetStopwatch } from "../../cues/timers/stopwatch.ts";
import { fitMyPart } from "../../score/layerFilter.ts";
import { pageView } from "../../state/pageView.ts";
import { transport } from "../../state/transport.ts";
import { isGestureZonesShown, toggleGestureZones } from "../../transport/gestures/gestureZonesOverlay.ts";
import { seekByKey } from "../../transport/jumps/seek.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "../../transport/jumps/transportNav.ts";
import { playOrPause, returnToScrollingScore, turnPage } from "../../transport/pages/returnToScore.ts";
import { forward, rewind, rewindToStart } from "../../transport/playback.ts";
import { adjustSpeed, setSpeed } from "../../transport/speed/speedControls.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { isScoreOverviewShown, toggleScoreOverview } from "../overview/scoreOverview.ts";
import type { Action } from "./action.ts";

/**
 * Each of these three texts is shared by the two rows of a pair, so that their listedAs is equal
 * to the letter.
 */
const SEEK = "Seek back / forward";
const MARKS = "Previous / next rehearsal mark";
const SPEED = "Speed up / down";

/** To play the score, to move through it, and to see where one is. */
export const TRANSPORT = {
  play: {
    key: " ",
    label: "Play / pause",
    locked: "rests",
    menu: false,
    button: "toggle-button",
    // Read at each showing: while the score plays, the button offers to pause it.
    tooltip: () => (transport.isPlaying ? "Pause" : "Play"),
    conducts: true,
    run: playOrPause,
  },
  // Pedals that turn pages come as keyboards with these two keys.
  next: {
    key: "PageDown",
    locked: "rests",
    menu: false,
    label: "Next mark / turn page (pedal; Shift: just me)",
    // Shift counts in page view alone, where it makes the turn local; the jump to a mark is called
    // without it.
    run: ({ shiftKey }) => (isPageView() ? turnPage({ local: shiftKey }) : jumpToNextRehearsalMark()),
  },
  fitPart: {
    key: "P",
    label: "Fit my part on screen",
    run: fitMyPart,
  },
  overview: {
    key: "w",
    label: "Show / hide the score overview",
    button: "score-overview-button",
    tooltip: "Score overview — the whole score in a strip, this screen only",
    isOn: isScoreOverviewShown,
    // Toggles first, then asks whether the overview is now on. The notice comes only when it was
    // switched on in page view, where it cannot be seen yet; switching it off says nothing.
    run() {
      toggleScoreOverview();
      if (isPageView() && isScoreOverviewShown())
        showNotice("The overview shows as soon as you are back in the score.");
    },
  },
  gestureZones: {
    key: "z",
    label: "Show / hide the gesture zones",
    isOn: isGestureZonesShown,
    run: toggleGestureZones,
  },
  previous: {
    key: "PageUp",
    locked: "rests",
    menu: false,
    label: "Previous mark / back to score (pedal; Shift: just me)",
    // The counterpart of next: in page view it goes back to the scrolling score, not to an earlier
    // page.
    run: ({ shiftKey }) =>
      isPageView() ? returnToScrollingScore({ local: shiftKey }) : jumpToPreviousRehearsalMark(),
  },
  toStart: {
    label: "Back to the start",
    button: "rewind-to-zero-button",
    conducts: true,
    menu: false,
    // Going to the start also resets the stopwatch, which the single steps back do not do here.
    run() {
      rewindToStart();
      resetStopwatch();
    },
  },
  stepBack: {
    key: "ArrowLeft",
    label: "Step back",
    listedAs: SEEK,
    button: "rewind-button",
    conducts: true,
    menu: false,
    locked: "off",
    yields: true,
    repeats: true,
    // For a key, rewind is handed over uncalled, so that seekByKey decides about calling it; a
    // button calls it directly. Writing rewind() in the first branch would step at once and pass
    // on its result.
    run: ({ by }) => (by === "key" ? seekByKey(rewind) : rewind()),
  },
  stepForward: {
    key: "ArrowRight",
    label: "Step forward",
    listedAs: SEEK,
    button: "forward-button",
    conducts: true,
    menu: false,
    locked: "off",
    yields: true,
    repeats: true,
    run: ({ by }) => (by === "key" ? seekByKey(forward) : forward()),
  },
  previousMark: {
    key: "ArrowDown",
    label: "Previous mark",
    listedAs: MARKS,
    button: "fast-rewind-button",
    menu: false,
    locked: "off",
    yields: true,
    repeats: true,
    run: jumpToPreviousRehearsalMark,
  },
  nextMark: {
    key: "ArrowUp",
    label: "Next mark",
    listedAs: MARKS,
    button: "fast-forward-button",
    menu: false,
    locked: "off",
    yields: true,
    repeats: true,
    run: jumpToNextRehearsalMark,
  },
  faster: {
    // "=" is the key of "+" without Shift.
    key: ["+", "="],
    label: "Faster",
    listedAs: SPEED,
    button: "increaseSpeed",
    conducts: true,
    menu: false,
    yields: true,
    repeats: true,
    // A signed difference to the present speed; slower passes the same step with a minus.
    run: () => adjustSpeed(0.1),
  },
  slower: {
    key: "-",
    label: "Slower",
    listedAs: SPEED,
    button: "decreaseSpeed",
    conducts: true,
    menu: false,
    yields: true,
    repeats: true,
    run: () => adjustSpeed(-0.1),
  },
  normalSpeed: {
    label: "Normal speed",
    button: "resetSpeed",
    conducts: true,
    menu: false,
    // An absolute value, unlike the two rows above: it leads to 1 from whatever speed is set.
    run: () => setSpeed(1),
  },
} satisfies Readonly<Record<string, Action>>;

/**
 * Asked anew at each press, so the rows need no rewiring when the mode changes.
 */
function isPageView(): boolean {
  return pageView.pageState.mode === "page";
}
