import { tabStorage } from "../core/storage.ts";
import { type ProjectPreferences, project } from "./project.ts";

/**
 * What a performer has set on this screen against a preference of the project. It outlasts a reload, which each
 * save of the score brings to every screen, and ends when the composer changes that preference.
 */
type Choices = Readonly<Record<string, { readonly value: boolean | string; readonly against: unknown }>>;

export function chooseForScreen(preference: string, value: boolean | string): void {
  const against = project.velmoraPrefs[preference] ?? null;
  tabStorage.set(storageKey(), JSON.stringify({ ...readChoices(), [preference]: { value, against } }));
}

/** The project's preferences as they hold on this screen. */
export function withScreenChoices(preferences: ProjectPreferences): ProjectPreferences {
  const standing = Object.entries(readChoices()).filter(
    ([preference, { against }]) => against === (preferences[preference] ?? null),
  );
  return {
    ...preferences,
    ...Object.fromEntries(standing.map(([preference, { value }]) => [preference, value])),
  };
}

const readChoices = (): Choices => JSON.parse(tabStorage.get(storageKey()) ?? "{}");

const storageKey = () => `velmora_screenChoices_${project.currentProject}`;
