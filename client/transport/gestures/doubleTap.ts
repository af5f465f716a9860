import { modes } from "../../state/modes.ts";
import { pageView } from "../../state/pageView.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "../jumps/transportNav.ts";
import { playOrPause, returnToScrollingScore, turnPage } from "../pages/returnToScore.ts";
import { isLeftZone, isRightZone } from "./gestureZones.ts";

/** What a double tap in the middle band of the window does, by the place of its second tap. */
export function doubleTapAction({ clientX }: { readonly clientX: number }): void {
  if (isLeftZone(clientX)) previousMark();
  else if (isRightZone(clientX)) nextMark();
  else toggleTransport();
}

function toggleTransport(): void {
  if (!modes.transportControlsDisabled) playOrPause();
}

/** Goes to the next mark; on a page, to the page after it, or to the score. */
export function nextMark(): void {
  if (modes.transportControlsDisabled) return;
  if (isOnPage()) turnPage();
  else jumpToNextRehearsalMark();
}

export function previousMark(): void {
  if (modes.transportControlsDisabled) return;
  if (isOnPage()) returnToScrollingScore();
  else jumpToPreviousRehearsalMark();
}

const isOnPage = () => pageView.pageState.mode === "page";
