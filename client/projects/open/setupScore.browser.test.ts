import { expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { makeScope } from "../../core/scope.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { tellMoved } from "../../score/movedElements.ts";
import { takeProblems } from "../../score/problems.ts";
import { replaceDrawingScope } from "../../state/project.ts";
import { marks } from "../../state/rehearsalMarks.ts";
import { getSpeedForPosition } from "../../transport/speed/speedMarkers.ts";
import { setupScore } from "./setupScore.ts";

test("an old version on a hidden layer says nothing of marks and speeds until it is shown", async () => {
  const svg = await openScore(`
    <g display="none"><rect id="rehearsal_B" x="100" width="5" height="5"/><rect id="rehearsal_C" x="300" width="5"/>
      <rect data-velmora="speed(3)" x="200" width="5" height="5"/></g>
    <rect id="rehearsal_B" x="400" width="5" height="5"/>`);
  setupScore(svg);
  expect([marks.rehearsalMarks, getSpeedForPosition(500)]).toEqual([{ B: { x: 400 } }, 1]);
  const layer = svg.querySelector("g")!;
  layer.removeAttribute("display");
  tellMoved({ element: layer });
  await vi.waitFor(() => expect(marks.sortedMarks).toEqual(["B", "C"]));
  expect(getSpeedForPosition(500)).toBe(3);
  // A project's script says nothing.
  layer.style.display = "none";
  await runFrame(performance.now() + 5000);
  expect([marks.sortedMarks, getSpeedForPosition(500)]).toEqual([["B"], 1]);
});

test("a score opens with marks and cues on what has no place, and names them", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  replaceDrawingScope(makeScope());
  const svg = await openScore(`<title id="speed(2)">Trio</title><linearGradient id="rehearsal_A"/>
    <flowRoot id="rehearsal_B"/><flowRoot id="osc(addr:a)"/>
    <rect id="rehearsal_C" x="400" width="5" height="5"/>`);
  svg.append(Object.assign(document.createElement("div"), { id: "rehearsal_D" }));
  setupScore(svg);
  expect(marks.sortedMarks).toEqual(["C"]);
  const named = takeProblems().map((problem) => problem.split(" stands on ")[0]);
  expect(named).toEqual(["speed(2)", "osc(addr:a)", "rehearsal_A", "rehearsal_B", "rehearsal_D"]);
  vi.restoreAllMocks();
});
