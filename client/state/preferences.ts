import {
  DEFAULT_PREFERENCES,
  isUnderstood,
  PREFERENCE_KEYS,
  type PreferenceKey,
  type Preferences,
  readPreference,
  readPreferences,
  type StoredPreferences,
} from "../../common/preferences/preferences.ts";
import { makeListeners } from "../core/listeners.ts";
import { publish, publishState } from "../core/pageGlobals.ts";
import { tabStorage } from "../core/storage.ts";
import { project } from "./project.ts";

/** The open project's preferences, as they hold on this screen. */
let held: Preferences = DEFAULT_PREFERENCES;

const readers = makeListeners<[news: readonly PreferenceKey[]]>("[Prefs] A setting failed:");

/** Tells each project's word on it when the project opens, and every new one while it is open. */
export function onPreference<Key extends PreferenceKey>(
  key: Key,
  listener: (value: Preferences[Key]) => void,
): void {
  readers.add((news) => {
    if (news.includes(key)) listener(held[key]);
  });
}

/** Takes the preferences of a project that opens. Nothing stays of what the last one wished. */
export function holdPreferences(stored: StoredPreferences): void {
  for (const key of PREFERENCE_KEYS) {
    const isWritten = stored[key] !== undefined && stored[key] !== null;
    if (isWritten && !isUnderstood(stored, key))
      console.warn(`[Prefs] "${key}" cannot be ${JSON.stringify(stored[key])}.`);
  }
  held = withScreenChoices(stored);
  readers.tell(PREFERENCE_KEYS);
}

/** Takes what somebody has changed of the open project's. All others are left as performers and scripts have them by now. */
export function renewPreferences(stored: StoredPreferences): void {
  const before = held;
  held = withScreenChoices(stored);
  const news = PREFERENCE_KEYS.filter((key) => !isSame(held[key], before[key]));
  // A lock is for those who open the project: it would take the score from whoever plays from it.
  readers.tell(news.filter((key) => key !== "requireAudioUnlock"));
}

/**
 * What a performer has set on this screen against a preference of the project. It outlasts a reload, which each
 * save of the score brings to every screen, and ends when the composer changes that preference.
 */
type Choices = Readonly<Record<string, { readonly value: unknown; readonly against: unknown }>>;

export function chooseForScreen<Key extends PreferenceKey>(key: Key, value: Preferences[Key]): void {
  const against = readPreference(project.velmoraPrefs, key);
  tabStorage.set(storageKey(), JSON.stringify({ ...readChoices(), [key]: { value, against } }));
  held = { ...held, [key]: value };
}

function withScreenChoices(stored: StoredPreferences): Preferences {
  const said: Readonly<Record<string, unknown>> = readPreferences(stored);
  const standing = Object.entries(readChoices()).filter(([key, { against }]) => said[key] === against);
  return readPreferences({
    ...stored,
    ...Object.fromEntries(standing.map(([key, { value }]) => [key, value])),
  });
}

const readChoices = (): Choices => JSON.parse(tabStorage.get(storageKey()) ?? "{}");

const storageKey = () => `velmora_screenChoices_${project.currentProject}`;

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** What a script leaves out stays as it is, but for these: they go back to their defaults. */
const ENDED_UNLESS_SAID: readonly PreferenceKey[] = [
  "darkMode",
  "oscOutput",
  "requireAudioUnlock",
  "scoreOverviewLive",
  "showScoreOverview",
  "textFont",
];

publish({
  applyPreferences(given: StoredPreferences = {}) {
    const news = PREFERENCE_KEYS.filter((key) => ENDED_UNLESS_SAID.includes(key) || isUnderstood(given, key));
    const said = readPreferences(given);
    held = { ...held, ...Object.fromEntries(news.map((key) => [key, said[key]])) };
    readers.tell(news);
  },
});
publishState({
  oscOutputEnabled: { get: () => readPreference(project.velmoraPrefs, "oscOutput") },
  audioSyncEnabled: { get: () => readPreference(project.velmoraPrefs, "audioSync") },
  loopPlayback: { get: () => readPreference(project.velmoraPrefs, "loopPlayback") },
  scrollLeadIn: { get: () => readPreference(project.velmoraPrefs, "scrollLeadIn") },
});
