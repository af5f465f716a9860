import { isRecord } from "../../common/isRecord.ts";
import {
  DEFAULT_PREFERENCES,
  type PreferenceKey,
  readPreference,
  type StoredPreferences,
} from "../../common/preferences/preferences.ts";
import { askServer, Refusal, reasonOf } from "../core/askServer.ts";
import { onConnect, onMessage } from "../core/room.ts";
import { identity } from "../state/identity.ts";
import { renewPreferences } from "../state/preferences.ts";
import { project, projectPath } from "../state/project.ts";
import { localProjectFS } from "./localProjectFS.ts";
import { fetchFresh } from "./pageFiles.ts";
import { mayHold } from "./projectContents.ts";
import { textOf } from "./textOf.ts";

/** The one place that reads and writes the open project's `preferences.json`. */
const FILE = "preferences.json";

/** What scripts find of a project without a readable `preferences.json`, and what such a file begins with. */
const KEYS_WITHOUT_FILE: readonly PreferenceKey[] = [
  "darkMode",
  "defaultPlaybackSpeed",
  "defaultViewMode",
  "pinControls",
  "pinTopbar",
  "scrollLeadIn",
  "touchSeekFriction",
  "touchSeekStopThreshold",
  "wheelSeekSensitivity",
];
const WITHOUT_FILE: StoredPreferences = Object.fromEntries(
  KEYS_WITHOUT_FILE.map((key) => [key, DEFAULT_PREFERENCES[key]]),
);

/** Reads the open project's preferences; never fails. `tellFault` hears why it has to do without them. */
export async function loadPreferences(tellFault: (fault: string) => void): Promise<StoredPreferences> {
  const goWithout = (error: unknown) => {
    tellFault(reasonOf(error));
    return warn(error);
  };
  const preferences = (mayHold(FILE) ? await readPreferencesFile().catch(goWithout) : null) ?? WITHOUT_FILE;
  adopt(preferences);
  return preferences;
}

/** Reads the file as it stands now; null without one. One that cannot be read is an error, and no empty one. */
export async function readPreferencesFile(): Promise<StoredPreferences | null> {
  return (await read()).preferences;
}

/** Reads the file. `version` is the server's name for what it holds; null where it has none. */
async function read(): Promise<{ preferences: StoredPreferences | null; version: string | null }> {
  const { text, version } = await readText();
  // A file that somebody has emptied says as much as none.
  if (!text.trim()) return { preferences: null, version };
  const preferences = parse(text);
  if (isRecord(preferences)) return { preferences, version };
  throw new Error(`${FILE} is damaged: it holds no settings that can be read.`);
}

let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Changes settings of the open project. All others stay as they are in the file by now, whoever has written them;
 * `missing` are for those that it lacks. What is changed holds for the whole room at once.
 */
export function changePreferences(
  changes: StoredPreferences,
  missing: StoredPreferences = {},
): Promise<void> {
  const name = project.currentProject ?? "";
  const change = lastChange.then(() => merge(name, changes, missing));
  lastChange = change.catch(() => {});
  return change;
}

/** How often a change is tried again: of all who save in one moment, one is served each time. */
const ATTEMPTS = 50;

async function merge(name: string, changes: StoredPreferences, missing: StoredPreferences): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    if (project.currentProject !== name) throw new Error("Another project has been opened meanwhile.");
    const { preferences, version } = await read();
    const stored = preferences ?? WITHOUT_FILE;
    // First, so that the file keeps the order in which people know it.
    const merged = { ...stored, ...missing, ...stored, ...changes };
    try {
      await write(name, merged, version);
    } catch (error) {
      const isOutdated = error instanceof Refusal && error.status === 409;
      if (isOutdated && attempt < ATTEMPTS) continue;
      throw error;
    }
    if (project.currentProject === name) takeUp(merged);
    return;
  }
}

async function readText(): Promise<{ text: string; version: string | null }> {
  if (localProjectFS.isActiveForProject(project.currentProject ?? "")) {
    const text = (await localProjectFS.hasFile(FILE)) ? await localProjectFS.readText(FILE) : "";
    return { text, version: null };
  }
  const answer = await fetchFresh(projectPath("") + FILE).catch(() => {
    throw new Error("The server does not answer.");
  });
  if (answer.status === 404) return { text: "", version: "" };
  if (!answer.ok) throw new Error(`The settings in ${FILE} could not be read.`);
  return { text: await textOf(answer), version: answer.headers.get("etag") };
}

/** Writes the file. The server refuses what was made from another version than the last. */
async function write(name: string, preferences: StoredPreferences, version: string | null): Promise<void> {
  if (localProjectFS.isActiveForProject(name)) {
    await localProjectFS.writeText(FILE, `${JSON.stringify(preferences, null, 2)}\n`);
    return;
  }
  const madeFrom = version === null ? "" : `?madeFrom=${encodeURIComponent(version)}`;
  await askServer(`/save-preferences/${encodeURIComponent(name)}${madeFrom}`, preferences);
}

function adopt(preferences: StoredPreferences): void {
  identity.savedClientNames = [...readPreference(preferences, "playbackClientNames")];
  project.velmoraPrefs = preferences;
}

/** Puts into force what has changed while the project is open. */
function takeUp(preferences: StoredPreferences): void {
  adopt(preferences);
  renewPreferences(preferences);
}

/** Reads the preferences again: somebody may have changed them. */
export async function rereadPreferences(): Promise<void> {
  const name = project.currentProject;
  const preferences = await readPreferencesFile().catch(warn);
  if (preferences && project.currentProject === name) takeUp(preferences);
}

function warn(error: unknown): null {
  console.warn(`[Prefs] No readable ${FILE}:`, error);
  return null;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

onMessage("project_data_refreshed", ({ project: where, source }) => {
  if (source === "preferences" && where === project.currentProject) void rereadPreferences();
});
// What was said while the line was down has not come.
onConnect(() => {
  if (project._projectLoaded && project.currentProject && mayHold(FILE)) void rereadPreferences();
});
