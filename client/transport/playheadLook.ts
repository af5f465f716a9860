import { DEFAULT_PREFERENCES } from "../../common/preferences/preferences.ts";
import { onPreference } from "../state/preferences.ts";

/** The project's own colours and width for the playhead and the zone around it, as styles. */
const LOOKS = [
  ["playheadColor", "playhead", "background-color"],
  ["playheadWidth", "playhead", "width"],
  // Where the score runs down the window, the line lies.
  ["playheadWidth", "playhead", "--thickness"],
  ["playheadBorder", "playhead", "border-right"],
  ["playzoneColor", "playzone", "background-color"],
] as const;

for (const [key, id, style] of LOOKS) {
  onPreference(key, (wish) => {
    // The style sheet knows the usual look, and how it changes in the dark.
    const look = wish === DEFAULT_PREFERENCES[key] ? "" : inPixels(wish);
    document.getElementById(id)?.style.setProperty(style, look);
  });
}

/** A bare number counts pixels. */
function inPixels(size: string | number): string {
  return /^\d+(\.\d+)?$/.test(String(size)) ? `${size}px` : String(size);
}
