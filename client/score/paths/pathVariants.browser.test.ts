/*
 * Paths are grouped by the start of their ids, in document order, and each storing replaces the
 * groups before.
 */
import { expect, test } from "vitest";
import { getPathVariants, storePathVariants } from "./pathVariants.ts";

test("lines are found by the name that their variants share", () => {
  // The last four belong to no group: one number too few, one too many, a letter for a number, and
  // no path.
  document.body.innerHTML = `<svg><path id="path-3-2"/><g><path id="path-3-1"/></g><path id="path-4-1"/>
    <path id="path-3"/><path id="path-3-1-2"/><path id="path-a-1"/><rect id="path-3-9"/></svg>`;
  const idsOf = (name: string) => getPathVariants(name).map(({ id }) => id);
  storePathVariants(document.querySelector("svg"));
  expect(["path-3", "path-4", "path-a", "path-3-1"].map(idsOf)).toEqual([
    ["path-3-2", "path-3-1"],
    ["path-4-1"],
    [],
    [],
  ]);
  storePathVariants();
  expect(idsOf("path-3")).toEqual([]);
});
