import { onPreferences, type ProjectPreferences } from "../state/project.ts";

/** The project's own colours and width for the playhead and the zone around it. */
function dressPlayhead(preferences: ProjectPreferences): void {
  const playhead = document.getElementById("playhead");
  const playzone = document.getElementById("playzone");
  const { playheadColor, playheadWidth, playheadBorder, playzoneColor } = preferences;
  if (playhead) {
    if (playheadColor) playhead.style.backgroundColor = String(playheadColor);
    if (playheadWidth) {
      playhead.style.width = widthOf(playheadWidth);
      // Where the score runs down the window, the line lies.
      playhead.style.setProperty("--thickness", widthOf(playheadWidth));
    }
    if (playheadBorder) playhead.style.borderRight = String(playheadBorder);
  }
  if (playzone && playzoneColor) playzone.style.backgroundColor = String(playzoneColor);
}

/** A bare number counts pixels. */
function widthOf(width: unknown): string {
  return /^\d+(\.\d+)?$/.test(String(width)) ? `${width}px` : String(width);
}

onPreferences(dressPlayhead);
