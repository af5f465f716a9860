/*
 * Takes two projects through the same joins and reads the order of events from one shared log.
 */
import { expect, test, vi } from "vitest";
import { onProject, reachMoment } from "./projectLife.ts";

test("a project's moments wait for all who join them, and what belonged to the last one has gone by then", async () => {
  const log: string[] = [];
  onProject("opening", (scope) => {
    log.push("opening");
    scope.add(() => log.push("closed"));
  });
  // `reachMoment` catches this rejection by itself, so the slower join beside it is still awaited.
  onProject("drawn", () => Promise.reject(new Error("no such drawing")));
  onProject("drawn", async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    log.push("drawn");
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  for (let project = 0; project < 2; project++) {
    await reachMoment("opening");
    await reachMoment("drawn");
    log.push("goes on");
  }
  const life = ["opening", "drawn", "goes on"];
  // "closed" appears once: the second "opening" disposes the first scope before its joins run.
  expect(log).toEqual([...life, "closed", ...life]);
  vi.restoreAllMocks();
});
