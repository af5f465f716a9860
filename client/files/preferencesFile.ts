import { identity } from "../state/identity.ts";
import { type ProjectPreferences, project } from "../state/project.ts";
import { mayHold } from "./projectContents.ts";
import { readProjectFile } from "./projectFiles.ts";

const FILE = "preferences.json";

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
  const preferences = (await readPreferences()) ?? DEFAULTS;
  const names = preferences.playbackClientNames;
  identity.savedClientNames = Array.isArray(names) ? names.filter((name) => typeof name === "string") : [];
  project.velmoraPrefs = preferences;
  return preferences;
}

async function readPreferences(): Promise<ProjectPreferences | null> {
  if (!mayHold(FILE)) return null;
  try {
    const { text } = await readProjectFile(FILE);
    // A file that somebody has emptied says as much as none.
    if (!text.trim()) return null;
    const read: unknown = JSON.parse(text);
    if (typeof read === "object" && read !== null && !Array.isArray(read)) return read as ProjectPreferences;
    throw new Error("no settings in it");
  } catch (error) {
    console.warn("[Prefs] No readable preferences.json, using defaults:", error);
    return null;
  }
}
