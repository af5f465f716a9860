import { expect, test } from "vitest";
import { openScore } from "../engine/scoreForTests.ts";
import { toggleRehearsalMarks, toggleScoreNotes } from "./drawnNotes.ts";

const drawing = ["notes(violin)", "note-1", "notation(c4)", "rehearsal_A", "rehearsal(B)", "rehearsal-C"]
  .map((id) => `<g id="${id}" />`)
  .join("");

const hidden = () =>
  [...document.querySelectorAll<SVGElement>("#score g")]
    .filter(({ style }) => style.display === "none" || style.visibility === "hidden")
    .map(({ id }) => id);

test("notes and marks are shown and hidden together, and nothing else is", async () => {
  await openScore(drawing);
  document.body.insertAdjacentHTML("beforeend", `<button id="rehearsal-visibility-button"></button>`);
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
