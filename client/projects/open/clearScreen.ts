import { pageView } from "../../state/pageView.ts";

/** What cues of a project lay over the page; their owners end them, and nothing of them may stay in sight. */
const LEFTOVERS = [
  ".cue-metronome",
  "[id^='cue-stopwatch-']",
  ".cue-text-overlay",
  ".cue-choice-overlay",
  ".velmora-cue-button",
  ".cue-video",
];
const EMPTIED = ["scoreContainer", "singlePage-content", "media-content", "cue-choice-container"];
const HIDDEN = ["singlePage-container", "media-popup", "video-popup", "pause-countdown"];

/** Clears the page of the project that is being left. */
export function cleanupProjectOverlays(): void {
  for (const leftover of document.querySelectorAll(LEFTOVERS.join())) {
    // A video taken from the page plays on unless it is stopped.
    if (leftover instanceof HTMLVideoElement) {
      leftover.pause();
      leftover.removeAttribute("src");
    }
    leftover.remove();
  }
  for (const id of EMPTIED) document.getElementById(id)?.replaceChildren();
  for (const id of HIDDEN) document.getElementById(id)?.classList.add("hidden");
  pageView.pageState = { mode: "scroll", current: null };
}
