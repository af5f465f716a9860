import { showNotice } from "../ui/noticeBar.ts";
import { showPagePart } from "../ui/pageParts.ts";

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

/** Phones without full screen never see the button. */
export function initFullscreenButton(): void {
  if (!document.fullscreenEnabled) return;
  document.getElementById("fullscreen-button")?.addEventListener("click", () => void toggleFullscreen());
  showPagePart("fullscreen");
}
