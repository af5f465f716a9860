import { modes } from "../state/modes.ts";
import { isLeftZone, isRightZone } from "./gestureZones.ts";
import { togglePlay } from "./playback.ts";
import { jumpToNextRehearsalMark, jumpToPreviousRehearsalMark } from "./transportNav.ts";

/** What a double tap in the middle band of the window does, by the place of its second tap. */
export function doubleTapAction({ clientX }: { readonly clientX: number }): void {
  if (isLeftZone(clientX)) previousMark();
  else if (isRightZone(clientX)) nextMark();
  else toggleTransport();
}

export function toggleTransport(): void {
  if (!modes.transportControlsDisabled) togglePlay();
}

export function nextMark(): void {
  if (!modes.transportControlsDisabled) jumpToNextRehearsalMark();
}

export function previousMark(): void {
  if (!modes.transportControlsDisabled) jumpToPreviousRehearsalMark();
}
