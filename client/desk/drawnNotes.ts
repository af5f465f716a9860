import { publish } from "../core/pageGlobals.ts";
import { tellMoved } from "../score/movedElements.ts";
import { onProject } from "../state/projectLife.ts";
import { MARKS } from "../transport/jumps/readRehearsalMarks.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { tellSwitched } from "../ui/switches.ts";

/** What the composer has drawn for the eye alone, in the score and on pages: notes to the players, rehearsal marks. */
const NOTES = 'svg [id^="note"]';
const ALL_MARKS = `svg :is(${MARKS})`;

const find = (selector: string) => [...document.querySelectorAll<SVGElement>(selector)];

/** The first one says for all whether they show. */
export function toggleScoreNotes(): void {
  const notes = find(NOTES);
  if (notes.length === 0) showNotice("This score has no notes to show or hide.");
  const isShown = notes[0]?.style.display === "none";
  for (const note of notes) {
    note.style.display = isShown ? "" : "none";
    tellMoved({ element: note });
  }
  if (notes.length > 0) showNotesAs(isShown);
}

let areNotesShown = false;

export const areScoreNotesShown = (): boolean => areNotesShown;

function showNotesAs(areShown: boolean): void {
  areNotesShown = areShown;
  tellSwitched();
}

/** A hidden mark keeps its place: one can still jump there. */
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
  showNotesAs(find(NOTES).length > 0);
  showMarksAs(true);
});
publish({ toggleScoreNotes, toggleRehearsalMarks });
