import { annotations } from "../contributions/annotations.ts";
import { audioObjects } from "../contributions/audioObjects/audioObjects.ts";
import { areContributionsShown, setAnnotationsEnabled } from "../contributions/showContributions.ts";
import { publish } from "../core/pageGlobals.ts";
import { tellMoved } from "../score/movedElements.ts";
import { MARKS } from "../score/movesAll.ts";
import { onProject } from "../state/projectLife.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { tellSwitched } from "../ui/switches.ts";

/** What the composer has drawn for the eye alone, in the score and on pages: notes to the players, rehearsal marks. */
const NOTES = 'svg [id^="note"]';
const ALL_MARKS = `svg :is(${MARKS})`;

const find = (selector: string) => [...document.querySelectorAll<SVGElement>(selector)];

let areNotesShown = true;

/** Shows or hides the composer's notes: the first one says for all whether they show. */
export function toggleScoreNotes(): void {
  const [first] = find(NOTES);
  if (first) showScoreNotes(isHidden(first));
  else showNotice(NO_NOTES);
}

const NO_NOTES = "This score has no notes to show or hide.";
const isHidden = (note: SVGElement) => note.style.display === "none";

function showScoreNotes(areShown: boolean): void {
  for (const note of find(NOTES)) {
    note.style.display = areShown ? "" : "none";
    tellMoved({ element: note });
  }
  showNotesAs(areShown);
}

function showNotesAs(areShown: boolean): void {
  areNotesShown = areShown;
  tellSwitched();
}

/** Whether all shows that is written on the music, by its composer and by performers. */
export const isWritingShown = (): boolean => areNotesShown && areContributionsShown();

/** Shows all of it when some was hidden. */
export function toggleWriting(): void {
  const areAdded = annotations.items().length + audioObjects.items().length > 0;
  const isShown = !isWritingShown();
  if (areAdded || find(NOTES).length > 0) {
    showScoreNotes(isShown);
    setAnnotationsEnabled(isShown);
  } else showNotice(NO_NOTES);
  if (areAdded && !isShown)
    showNotice("Notes, ink and sounds are hidden on this screen, and it plays none of these sounds.");
}

/** Shows or hides rehearsal marks. A hidden one keeps its place: one can still jump there. */
export function toggleRehearsalMarks(): void {
  const marks = find(ALL_MARKS);
  if (marks.length === 0) {
    showNotice("This score has no rehearsal marks to show or hide.");
    return;
  }
  const isShown = marks[0]?.style.visibility === "hidden";
  for (const mark of marks) mark.style.visibility = isShown ? "" : "hidden";
  showMarksAs(isShown);
}

let areMarksShown = true;

function showMarksAs(areShown: boolean): void {
  areMarksShown = areShown;
  const button = document.getElementById("rehearsal-visibility-button");
  if (button) button.textContent = areShown ? "hide marks" : "show marks";
  tellSwitched();
}

export function strikeHiddenMarks(button: HTMLElement): void {
  button.classList.toggle("marks-hidden", !areMarksShown);
}

export function initDrawnNotes(): void {
  document.getElementById("rehearsal-visibility-button")?.addEventListener("click", toggleRehearsalMarks);
}

// A new drawing shows all of it.
onProject("drawn", () => {
  showNotesAs(!find(NOTES).slice(0, 1).some(isHidden));
  showMarksAs(true);
});
publish({ toggleScoreNotes, toggleRehearsalMarks });
