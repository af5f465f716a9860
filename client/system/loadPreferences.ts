/*
 * Reads the open project's settings, or falls back to defaults, and leaves them in the shared
 * project state as well as returning them.
 */
import { identity } from "../state/identity.ts";
import { type ProjectPreferences, project } from "../state/project.ts";
import { readProjectFile } from "./projectFiles.ts";

/** What a project without a readable `preferences.json` plays with. */
const DEFAULTS: ProjectPreferences = {
  darkMode: false,
  defaultPlaybackSpeed: 1,
  defaultViewMode: "hybrid",
  pinControls: true,
  pinTopbar: true,
  scrollLeadIn: true,
  touchSeekFriction: 0.95,
  touchSeekStopThreshold: 5,
  wheelSeekSensitivity: 1,
};

/** Reads the open project's preferences; never fails. */
export async function loadPreferences(): Promise<ProjectPreferences> {
  let preferences = DEFAULTS;
  try {
    const read: unknown = JSON.parse(await readProjectFile("preferences.json"));
    // `null`, `[]` or `5` is valid JSON but holds no settings, so it takes the same way to the
    // defaults as a missing file.
    if (typeof read !== "object" || read === null || Array.isArray(read))
      throw new Error("no settings in it");
    preferences = read as ProjectPreferences;
  } catch (error) {
    console.warn("[Prefs] No readable preferences.json, using defaults:", error);
  }
  const names = preferences.playbackClientNames;
  // Set anew on each load, so names from the previous project do not linger: `["Ann", 3]` keeps
  // "Ann", and no list gives an empty one.
  identity.savedClientNames = Array.isArray(names) ? names.filter((name) => typeof name === "string") : [];
  project.velmoraPrefs = preferences;
  return preferences;
}
