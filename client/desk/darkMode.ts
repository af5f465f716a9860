import { publish } from "../core/pageGlobals.ts";
import { storage } from "../core/storage.ts";
import { chooseForScreen, onPreference } from "../state/preferences.ts";

const DARK_FILTER = "invert(1) hue-rotate(180deg)";

/** Turns the whole page light or dark, scores included: light and dark change places, colours stay. */
function applyDarkMode(on: boolean): void {
  document.documentElement.style.filter = on ? DARK_FILTER : "";
  document.documentElement.style.background = on ? "black" : "";
  // The style sheets ask for this: looking into styles, they would slow down each frame of every animation.
  document.documentElement.classList.toggle("inverted", on);
  // For a project's own styles.
  document.body.classList.toggle("dark-mode", on);
  document.body.style.background = on ? "black" : "";
  storage.set("velmora-dark-mode", String(on));
}

/** Begins dark where this device was so at its last visit. */
export function restoreDarkMode(): void {
  if (storage.get("velmora-dark-mode") === "true") applyDarkMode(true);
}

export function toggleDarkMode(): void {
  const on = !document.documentElement.style.filter.includes("invert");
  applyDarkMode(on);
  chooseForScreen("darkMode", on);
}

onPreference("darkMode", applyDarkMode);
publish({ applyDarkMode });
