import { publish } from "../core/pageGlobals.ts";
import { storage, tabStorage } from "../core/storage.ts";
import { onPreferences, project } from "../state/project.ts";

const DARK_FILTER = "invert(1) hue-rotate(180deg)";

/** Turns the whole page light or dark, scores included: light and dark change places, colours stay. */
export function applyDarkMode(on: boolean): void {
  document.documentElement.style.filter = on ? DARK_FILTER : "";
  document.documentElement.style.background = on ? "black" : "";
  document.body.style.background = on ? "black" : "";
  storage.set("velmora-dark-mode", String(on));
  tabStorage.set(chosenKey(), null);
}

export function initializeDarkModeToggle(): void {
  const button = document.getElementById("invert-button");
  if (!button) {
    console.warn("[DarkMode] No #invert-button found in DOM.");
    return;
  }
  if (storage.get("velmora-dark-mode") === "true") applyDarkMode(true);
  button.addEventListener("click", () => choose(!document.documentElement.style.filter.includes("invert")));
}

/**
 * A press of the button outlasts a reload of the same project: each save of the score reloads every screen, and
 * none may turn white on a dark stage.
 */
function choose(on: boolean): void {
  applyDarkMode(on);
  tabStorage.set(chosenKey(), String(on));
}

function chosenKey(): string {
  return `velmora-dark-mode:${project.currentProject}`;
}

onPreferences(({ darkMode }) => {
  const chosen = tabStorage.get(chosenKey());
  if (chosen === null) applyDarkMode(darkMode === true);
  else choose(chosen === "true");
});
publish({ applyDarkMode });
