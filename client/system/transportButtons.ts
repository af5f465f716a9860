/*
 * Connects button ids to playback actions through one table.
 */
import { forward, rewind, rewindToStart, togglePlay } from "../transport/playback.ts";

const BUTTONS: Readonly<Record<string, () => void>> = {
  "toggle-button": togglePlay,
  "rewind-to-zero-button": rewindToStart,
  "rewind-button": rewind,
  "forward-button": forward,
};

export function wireTransportButtons(): void {
  for (const [id, press] of Object.entries(BUTTONS)) {
    // An id that the page lacks is passed over, and the remaining buttons still work.
    document.getElementById(id)?.addEventListener("click", press);
  }
}
