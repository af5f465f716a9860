import { expect, test } from "vitest";
import { keepUnsavedChanges } from "./unsavedChanges.ts";

test("a page that is loaded again still knows what the last one could not say", () => {
  const item = { id: "note", scope: "shared", updatedAt: 5 } as const;
  const before = keepUnsavedChanges("audio_object");
  before.add("hall", { id: "note", item, at: 5, isNew: true, wasShared: false });
  dispatchEvent(new Event("pagehide"));
  expect(keepUnsavedChanges("audio_object").changes("hall").get("note")).toMatchObject({ item, at: 5 });
});
