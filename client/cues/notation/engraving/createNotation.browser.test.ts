/*
 * Measures rendered boxes in a browser to check that notes stand at their recorded places and that
 * staves line up without touching.
 */
import { expect, test } from "vitest";
import { createNotation, createNotationSystem } from "./createNotation.ts";

function show(drawing: SVGElement): SVGElement {
  // With no viewBox and its corner at the page's origin, one unit of the drawing is one pixel, so
  // measured positions compare directly with data-cx. Replacing the body also removes the drawing
  // of the test before.
  document.body.innerHTML = '<svg width="800" height="400" style="position:absolute;left:0;top:0"></svg>';
  document.querySelector("svg")!.append(drawing);
  return drawing;
}

const middleOf = (element: Element) => {
  const { left, right } = element.getBoundingClientRect();
  return (left + right) / 2;
};

test("a notehead's box is centred on its place, whatever stands beside it", () => {
  const drawing = show(
    createNotation(["~A#3", "~Eb5+14", "~C6"], {
      noteOffsets: { 1: 12 },
      noteSpacing: 50,
      articulations: { 2: "accent" },
    }),
  );
  const notes = [...drawing.querySelectorAll(".notation-note")];
  const places = notes.map((note) => Number(note.getAttribute("data-cx")));
  // The second note stands at 50 + 12 = 62 and the third still at 100: an offset moves its own
  // note alone.
  expect(places.map((x) => x - places[0]!)).toEqual([0, 62, 100]);
  notes.forEach((note, i) => {
    expect(middleOf(note)).toBeCloseTo(places[i]!, 1);
  });
});

test("the staves of a system share their columns and keep clear of each other", () => {
  const drawing = show(
    createNotationSystem({
      keysig: "B",
      staveGap: 10,
      staves: [
        { clef: "treble", pitches: ["~C4", "~E3"], dynamics: { 0: "ff" } },
        { clef: "bass", pitches: ["~C3", "~G4"] },
      ],
    }),
  );
  const [upper, lower] = [...drawing.querySelectorAll(".velmora-notation-stave")];
  const [first, second] = [upper!, lower!].map((stave) =>
    [...stave.querySelectorAll(".notation-note")].map(middleOf),
  );
  expect(first).toEqual(second);
  const gap = lower!.getBoundingClientRect().top - upper!.getBoundingClientRect().bottom;
  // Slightly less than the staveGap of 10, which leaves room for differences in measuring.
  expect(gap).toBeGreaterThan(9);
});
