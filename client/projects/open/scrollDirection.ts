import { publishState } from "../../core/pageGlobals.ts";
import type { ScrollDirection } from "../../score/scoreShape.ts";
import { onPreferences, type ProjectPreferences, project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { reopenScore } from "./scoreWatcher.ts";

/** The page on which it was changed has reloaded by then. */
const AFTER_MS = 500;

/** That of the score on the screen; null without one. */
let taken: ScrollDirection | null = null;

/** The direction that a project wishes its score to have. It shapes the whole score, so it holds from the load on. */
export function takeScrollDirection(preferences: ProjectPreferences): ScrollDirection {
  taken = wishOf(preferences);
  return taken;
}

function wishOf({ scrollDirection }: ProjectPreferences): ScrollDirection {
  const known: readonly unknown[] = ["ltr", "rtl", "ttb", "btu"];
  return known.includes(scrollDirection) ? (scrollDirection as ScrollDirection) : "auto";
}

onProject("opening", () => {
  taken = null;
});
// Else some screens would play from the left and some from the right.
onPreferences((preferences) => {
  if (project._projectLoaded && taken && taken !== wishOf(preferences)) setTimeout(reopenScore, AFTER_MS);
});
publishState({ _prefScrollDirection: { get: () => wishOf(project.velmoraPrefs) } });
