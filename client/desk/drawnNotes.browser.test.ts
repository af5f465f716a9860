/*
 * Tries the switches for notes, rehearsal marks and contributions on a small drawing in a real
 * page. The first test reads which shapes are hidden after each toggle, the second compares the
 * composer's notes with what performers have added.
 */
import { expect, test } from "vitest";
import { annotations } from "../contributions/annotations.ts";
import { setEditMode } from "../contributions/editMode.ts";
import { areContributionsShown } from "../contributions/showContributions.ts";
import { openLineForTests } from "../core/openLineForTests.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { project } from "../state/project.ts";
import { reachMoment } from "../state/projectLife.ts";
import { toggleRehearsalMarks, toggleScoreNotes, toggleWriting } from "./drawnNotes.ts";

/**
 * Two ids begin with “note”. “notation(c4)” and “rehearsal-C” are near misses, which must stay
 * visible throughout.
 */
const drawing = ["notes(violin)", "note-1", "notation(c4)", "rehearsal_A", "rehearsal(B)", "rehearsal-C"]
  .map((id) => `<g id="${id}" />`)
  .join("");

/**
 * Notes are hidden by display and marks by visibility, so both are looked at.
 */
const hidden = () =>
  [...document.querySelectorAll<SVGElement>("#score g")]
    .filter(({ style }) => style.display === "none" || style.visibility === "hidden")
    .map(({ id }) => id);

test("notes and marks are shown and hidden together, and nothing else is", async () => {
  await openScore(drawing);
  document.body.insertAdjacentHTML("beforeend", `<button id="rehearsal-visibility-button"></button>`);
  // With the first note hidden and the second showing, the first decides: the toggle shows both.
  document.getElementById("notes(violin)")!.style.display = "none";
  toggleScoreNotes();
  expect(hidden()).toEqual([]);
  toggleScoreNotes();
  expect(hidden()).toEqual(["notes(violin)", "note-1"]);
  toggleRehearsalMarks();
  expect(hidden()).toEqual(["notes(violin)", "note-1", "rehearsal_A", "rehearsal(B)"]);
  expect(document.getElementById("rehearsal-visibility-button")!.textContent).toBe("show marks");
  toggleRehearsalMarks();
  expect(hidden()).toEqual(["notes(violin)", "note-1"]);
});

test("one button hides what composers and performers have written, until somebody writes on", async () => {
  openLineForTests();
  project.currentProject = "hall";
  await reachMoment("opening");
  await openScore(drawing);
  await reachMoment("drawn");
  // The pair says whether nothing in the drawing is hidden, and whether contributions show.
  const shown = () => [hidden().length === 0, areContributionsShown()];
  annotations.put({
    id: "ink",
    kind: "text",
    text: "softly",
    scope: "local",
    createdAt: 0,
    updatedAt: 0,
    placement: { space: "score", x: 10, y: 10 },
  });
  toggleWriting();
  expect(shown()).toEqual([false, false]);
  toggleWriting();
  expect(shown()).toEqual([true, true]);
  toggleWriting();
  // Edit mode brings the contributions back but leaves the composer's notes hidden. In this mixed
  // state the next toggle shows everything.
  setEditMode(true);
  expect(shown()).toEqual([false, true]);
  toggleWriting();
  expect(shown()).toEqual([true, true]);
});
