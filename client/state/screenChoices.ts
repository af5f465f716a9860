import { tabStorage } from "../core/storage.ts";
import { type ProjectPreferences, project } from "./project.ts";

/**
 * What a performer has set on this screen against a preference of the project. It outlasts a reload, which each
 * save of the score brings to every screen, and ends when the composer changes that preference.
 */
type Choices = Readonly<Record<string, { readonly value: boolean | string; readonly against: unknown }>>;

/** How a project that says nothing of them is shown. To write it down changes nothing for anybody. */
const UNSAID: ProjectPreferences = {
  darkMode: false,
  oscOutput: true,
  pinControls: true,
  pinTopbar: true,
  playheadVisibility: "both",
  showGestureZones: false,
};

export function chooseForScreen(preference: string, value: boolean | string): void {
  const against = saidBy(project.velmoraPrefs, preference);
  tabStorage.set(storageKey(), JSON.stringify({ ...readChoices(), [preference]: { value, against } }));
}

/** The project's preferences as they hold on this screen. */
export function withScreenChoices(preferences: ProjectPreferences): ProjectPreferences {
  const standing = Object.entries(readChoices()).filter(
    ([preference, { against }]) => against === saidBy(preferences, preference),
  );
  return {
    ...preferences,
    ...Object.fromEntries(standing.map(([preference, { value }]) => [preference, value])),
  };
}

const saidBy = (preferences: ProjectPreferences, preference: string): unknown =>
  preferences[preference] ?? UNSAID[preference] ?? null;

const readChoices = (): Choices => JSON.parse(tabStorage.get(storageKey()) ?? "{}");

const storageKey = () => `velmora_screenChoices_${project.currentProject}`;
