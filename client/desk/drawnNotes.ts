import { publish } from "../core/pageGlobals.ts";
import { tellMoved } from "../score/movedElements.ts";
import { onProject } from "../state/projectLife.ts";
import { MARKS } from "../transport/jumps/readRehearsalMarks.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { showPagePart } from "../ui/pageParts.ts";

/** What the composer has drawn for the eye alone, in the score and on pages: notes to the players, rehearsal marks. */
const NOTES = 'svg [id^="note"]';
const ALL_MARKS = `svg :is(${MARKS})`;

const find = (selector: string) => [...document.querySelectorAll<SVGElement>(selector)];
const byId = (id: string) => document.getElementById(id);

/** The first one says for all whether they show. */
export function toggleScoreNotes(): void {
  const notes = find(NOTES);
  if (notes.length === 0) showNotice("This score has no notes to show or hide.");
  const isShown = notes[0]?.style.display === "none";
  for (const note of notes) {
    note.style.display = isShown ? "" : "none";
    tellMoved({ element: note });
  }
  if (notes.length > 0) byId("toggle-notes-button")?.classList.toggle("active", isShown);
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
  paintMarks(isShown);
}

function paintMarks(areShown: boolean): void {
  const button = byId("rehearsal-visibility-button");
  if (button) button.textContent = areShown ? "hide marks" : "show marks";
  byId("rehearsal-marks-button")?.classList.toggle("marks-hidden", !areShown);
}

export function initDrawnNotes(): void {
  byId("toggle-notes-button")?.addEventListener("click", toggleScoreNotes);
  byId("rehearsal-visibility-button")?.addEventListener("click", toggleRehearsalMarks);
  showPagePart("score-notes");
}

// A new drawing shows all of it.
onProject("drawn", () => {
  byId("toggle-notes-button")?.classList.toggle("active", find(NOTES).length > 0);
  paintMarks(true);
});
publish({ toggleScoreNotes, toggleRehearsalMarks });
