/*
 * Checks what planImport makes of chosen paths, with null in place of the files, since planning
 * looks only at paths. The first table compares the project's name and the upload paths in their
 * order, or just the fact of a refusal. The second looks for a part of the reason, so the words
 * around it are free to change.
 */
import { expect, test } from "vitest";
import { planImport } from "./planImport.ts";

const plan = (...paths: string[]) => {
  const made = planImport(paths.map((path) => ({ path, file: null })));
  if (made.kind === "refused") return "refused";
  return [made.name, ...made.uploads.map(({ path }) => path)];
};

test.each([
  {
    chosen: ["Trio/score.svg", "Trio/pages/home.svg", "Trio/.DS_Store", "Trio/audio/.trash/old.wav"],
    becomes: ["Trio", "score.svg", "pages/home.svg"],
  },
  { chosen: ["Night piece.svg"], becomes: ["Night piece", "score.svg"] },
  { chosen: ["Trio/trio.svg", "Trio/audio/a.wav"], becomes: ["Trio", "score.svg", "audio/a.wav"] },
  { chosen: ["Book/pages/home.svg"], becomes: ["Book", "pages/home.svg"] },
  {
    chosen: ["Book/preferences.json", "Book/pages/home.svg"],
    becomes: ["Book", "preferences.json", "pages/home.svg"],
  },
  { chosen: ["Trio/a.svg", "Trio/b.svg"], becomes: "refused" },
  { chosen: ["Trio/score.svg", "Trio/audio/a:b.wav"], becomes: "refused" },
  { chosen: ["Trio/notes.txt"], becomes: "refused" },
  { chosen: [], becomes: "refused" },
])("$chosen becomes $becomes", ({ chosen, becomes }) => {
  expect(plan(...chosen)).toEqual(becomes);
});

// In order: an archive, two pieces side by side, one piece a folder further down, and a drawing in
// images, a folder that does not count as a piece.
test.each([
  [["Trio.zip"], "Unpack “Trio.zip” first"],
  [["Pieces/Trio/score.svg", "Pieces/Book/pages/home.svg", "Pieces/list.txt"], "one: “Trio”, “Book”"],
  [["Trio/Trio/trio.svg", "Trio/Trio/images/sun.svg"], "the folder “Trio” in this one"],
  [["Trio/images/sun.svg"], "There is no drawing here"],
])("%j is refused with a way on", (paths, way) => {
  expect(planImport(paths.map((path) => ({ path, file: null })))).toMatchObject({
    reason: expect.stringContaining(way),
  });
});
