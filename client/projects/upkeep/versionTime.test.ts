import { expect, test } from "vitest";
import { versionTime } from "./versionTime.ts";

const at = (text: string) => new Date(text).getTime();

test.each([
  ["2026-03-01T00:05", "Today 00:05"],
  ["2026-02-28T23:55", "Yesterday 23:55"],
  ["2026-02-27T18:30", "2026-02-27 18:30"],
  ["2025-03-01T09:00", "2025-03-01 09:00"],
])("a version of %s reads %s", (taken, text) => {
  expect(versionTime(at(taken), at("2026-03-01T00:10"))).toBe(text);
});
