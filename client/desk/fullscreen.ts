/*
 * Switches the page into full screen or out of it; a refusal is caught, logged and told in a
 * notice.
 */
import { showNotice } from "../ui/noticeBar.ts";

/** Puts the page into full screen, or back. */
export async function toggleFullscreen(): Promise<void> {
  try {
    if (document.fullscreenElement) await document.exitFullscreen();
    else await document.documentElement.requestFullscreen();
  } catch (error) {
    console.warn("[UI] full screen was refused:", error);
    showNotice("This browser keeps the page out of full screen.");
  }
}
