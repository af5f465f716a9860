import { readPreference, type StoredPreferences } from "../../../common/preferences/preferences.ts";
import { publishState } from "../../core/pageGlobals.ts";
import type { ScrollDirection } from "../../score/scoreShape.ts";
import { onPreference } from "../../state/preferences.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { reopenWhenFree } from "../saved/reopenScore.ts";

/** After so many ms, the page on which it was changed has opened the score anew. */
const AFTER_MS = 500;

/** The direction of the score on the screen; null without one. */
let taken: ScrollDirection | null = null;

/** The direction that a project wishes its score to have. It shapes the whole score, so it holds from the load on. */
export function takeScrollDirection(preferences: StoredPreferences): ScrollDirection {
  taken = readPreference(preferences, "scrollDirection");
  return taken;
}

onProject("opening", () => {
  taken = null;
});
// Else some screens would play from the left and some from the right.
onPreference("scrollDirection", (wish) => {
  const isAnother = () => project._projectLoaded && taken !== null && taken !== wish;
  if (isAnother()) setTimeout(() => isAnother() && reopenWhenFree(), AFTER_MS);
});
publishState({
  _prefScrollDirection: { get: () => readPreference(project.velmoraPrefs, "scrollDirection") },
});
