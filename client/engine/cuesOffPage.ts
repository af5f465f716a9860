import { readWord } from "../parser/cueParameter.ts";
import { isRendered } from "../score/isRendered.ts";
import { noteProblem } from "../score/problems.ts";
import { cueState } from "../state/cueState.ts";
import { isOffPage } from "./cuePlaces.ts";
import { onScanned } from "./scanHooks.ts";

let isDue = false;

/** Cues beside the drawing's page. Drawing programs show these like all else, but here they are neither seen nor played. */
const findOffPage = () =>
  cueState.cues.filter(
    (entry) => isOffPage(entry) && readWord(entry.ast, "trig") !== "auto" && isRendered(entry.element),
  );

function tellOffPage(): void {
  isDue = false;
  const off = findOffPage();
  if (off.length === 0) return;
  const what = off.length === 1 ? "a cue lies" : `${off.length} cues lie`;
  const problem = `${what} outside of the page: enlarge it in your drawing program`;
  noteProblem("off page", problem, undefined, () => findOffPage().length > 0);
}

onScanned(() => {
  // A save brings many elements one by one.
  if (!isDue) queueMicrotask(tellOffPage);
  isDue = true;
});
