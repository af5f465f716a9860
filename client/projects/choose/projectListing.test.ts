/*
 * Checks how the server's listing is read, grouped, worded and turned into suggestions for the
 * start screen. One shared listing, passed through readEntry, serves the tests of groups and
 * suggestions; the wording is tested on records of its own.
 */
import { expect, test } from "vitest";
import { wordsOf } from "./projectCard.ts";
import { groupDemos, otherProjects, readEntry } from "./projectListing.ts";
import { suggestProjects } from "./suggestProjects.ts";

/**
 * Bare names and records are mixed on purpose, as readEntry takes both.
 */
const listing = [
  "Trio",
  "demo-zebra",
  { name: "demo-first-steps", title: "First steps", category: "Structure & navigation" },
  { name: "demo-osc-send" },
  { name: "demo-kites", category: "Weather" },
  { name: "Aubade" },
].map(readEntry);

// demo-osc-send names no category and gets its own from the fallback table, while demo-zebra is in
// neither place and lands under Other. Weather is not in the menu's order, so its group is added
// behind the rest; categories without demos are dropped.
test("demos stand under their categories in the menu's order, unknown categories last", () => {
  const names = groupDemos(listing).map(([category, demos]) => [category, demos.map(({ name }) => name)]);
  expect(names).toEqual([
    ["Control & I/O", ["demo-osc-send"]],
    ["Structure & navigation", ["demo-first-steps"]],
    ["Other", ["demo-zebra"]],
    ["Weather", ["demo-kites"]],
  ]);
});

test("a project stands either among the recent ones or among the others", () => {
  expect(otherProjects(listing, ["Trio"])).toEqual(["Aubade"]);
});

// Rows without listed use the shared listing. The first row shows that unopened projects keep the
// listing's order, Trio before Aubade, and the last that a recent name missing from the listing is
// passed over.
test.each([
  { recent: [], offered: ["Open: Trio", "Open: Aubade", "Start here: demo-first-steps"] },
  {
    listed: ["demo-along-a-path", "demo-motion", "demo-first-steps"],
    recent: ["demo-first-steps"],
    offered: ["Continue: demo-first-steps", "Demo: demo-motion", "Demo: demo-along-a-path"],
  },
  {
    inTheRoom: ["Trio"],
    recent: ["Aubade", "Trio"],
    offered: ["Open in the room: Trio", "Continue: Aubade", "Start here: demo-first-steps"],
  },
  {
    inTheRoom: ["Trio", "Aubade"],
    recent: ["Aubade"],
    offered: ["Open in the room: Trio", "Open in the room: Aubade", "Start here: demo-first-steps"],
  },
  { recent: ["gone", "Aubade"], offered: ["Continue: Aubade", "Open: Trio", "Start here: demo-first-steps"] },
])("the start screen offers $offered after $recent", ({ listed, recent, inTheRoom, offered }) => {
  const known = listed?.map((name) => ({ name })) ?? listing;
  const suggestions = suggestProjects(known, recent, inTheRoom).map(
    ({ project, why }) => `${why}: ${project.name}`,
  );
  expect(suggestions).toEqual(offered);
});

// A title equal to the folder's name is not repeated in the line, and a problem takes the place of
// the description.
test.each([
  [{ name: "demo-wind", title: "A hand in the wind", description: "A kite" }, "A hand in the wind", "A kite"],
  [{ name: "demo-wind" }, "demo-wind", ""],
  // Two versions of one piece have the same title.
  [{ name: "Tide 2", title: "Tide", description: "For four" }, "Tide 2", "Tide: For four"],
  [{ name: "Tide", title: "Tide" }, "Tide", ""],
  [
    { name: "Tide", description: "For four", problem: "That disk does not answer." },
    "Tide",
    "That disk does not answer.",
  ],
])("%o is listed as %s, and below that, %s", (project, heading, line) => {
  expect(wordsOf(project)).toEqual({ heading, line });
});
