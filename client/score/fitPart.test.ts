/*
 * Checks how fitPart frames one staff, with or without marks that everybody follows, by working
 * out where both end up on the screen. The helper turns drawing units into px and calls fitPart at
 * zoom 1. It then applies the returned zoom and pan to see whether each stretch lies wholly
 * between the bars, and the table compares that with what is expected.
 */
import { expect, test } from "vitest";
import { fitPart, type Stretch } from "./fitPart.ts";

/** Five staves below each other in a drawing of 1,000 units, with marks above them. */
const shownOn = (
  window: number,
  { staff, marks = [90, 130], largest = 2 }: { staff: number; marks?: Stretch | []; largest?: number },
) => {
  const bars = [40, 64] as const;
  const px = (units: number) => (units * window) / 1000;
  const place = ([start, end]: Stretch): Stretch => [px(start), px(end)];
  const part: Stretch = [50 + staff * 130, 130 + staff * 130];
  const forAll = marks.length > 0 ? [place(marks as Stretch)] : [];
  const room: Stretch = [bars[0], window - bars[1]];
  const { zoom, pan } = fitPart({
    part: place(part),
    forAll,
    drawing: [0, window],
    zoom: 1,
    largest,
    window,
    room,
  });
  const isSeen = (stretch: Stretch) =>
    stretch.every((units) => {
      // The score grows about the middle of the window and is moved by the pan afterwards.
      const at = window / 2 + pan + (px(units) - window / 2) * zoom;
      return at >= room[0] - 0.01 && at <= room[1] + 0.01;
    });
  // An empty stretch would pass `every`, so absent marks need the length check to count as unseen.
  return { zoom, part: isSeen(part), marks: marks.length > 0 && isSeen(marks as Stretch) };
};

test.each([
  ["near the marks, as large as one can play from", 800, { staff: 1 }, { zoom: 2, part: true, marks: true }],
  ["far from them, smaller", 800, { staff: 5 }, { zoom: 0.9 * (696 / 552), part: true, marks: true }],
  [
    "alone in a low window, where nobody could read it beside them",
    360,
    { staff: 5 },
    { zoom: 2, part: true, marks: false },
  ],
  ["where there are none", 800, { staff: 5, marks: [] as [] }, { zoom: 2, part: true, marks: false }],
  [
    "as without a part, where marks are all over the score",
    800,
    { staff: 2, marks: [0, 1000] as const },
    { zoom: 1, part: true, marks: false },
  ],
  [
    "above the lower bar, where marks are all over the score",
    800,
    { staff: 6.6, marks: [0, 1000] as const },
    { zoom: 1, part: true, marks: false },
  ],
  [
    "beside the marks in a low window, where it would be no larger alone",
    390,
    { staff: 3, largest: 0.8 },
    { zoom: 1, part: true, marks: true },
  ],
])("a part is shown %s", (_, window, score, expected) => {
  const seen = shownOn(window, score);
  expect(seen).toEqual({ ...expected, zoom: expect.closeTo(expected.zoom, 2) });
});
