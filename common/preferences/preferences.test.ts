/*
 * Feeds `readPreferences` stored values of wrong types or out of range, and checks which are
 * converted, which are kept and which give way to the default.
 */
import { expect, test } from "vitest";
import { readPreferences, type StoredPreferences } from "./preferences.ts";

// Limits are exclusive: a duration of 0 fails `above: 0`, while 0.02 passes though the dialog
// starts at 0.1. "no" is no boolean and `pinControls` is not lenient, so its default, true, holds.
test.each<[string, StoredPreferences, object]>([
  ["numbers in quotes, as some have written them", { duration_minutes: "3" }, { duration_minutes: 3 }],
  ["a length of nothing", { duration_minutes: 0 }, { duration_minutes: 10 }],
  ["beyond what the dialog offers", { duration_minutes: 0.02 }, { duration_minutes: 0.02 }],
  ["a score that would glide for ever", { touchSeekFriction: 1 }, { touchSeekFriction: 0.95 }],
  ["a word for a switch", { pinControls: "no", loopPlayback: 1 }, { pinControls: true, loopPlayback: true }],
  ["a direction that nobody knows", { scrollDirection: "up" }, { scrollDirection: "auto" }],
  ["a view that nobody knows", { defaultViewMode: "slides" }, { defaultViewMode: "slides" }],
  ["a width of style sheets", { playheadWidth: "0.5em" }, { playheadWidth: "0.5em" }],
  ["names among other things", { playbackClientNames: ["Ada", 5] }, { playbackClientNames: ["Ada"] }],
  ["nothing where a value belongs", { oscOutput: null, textFont: null }, { oscOutput: true, textFont: "" }],
])("a file may hold %s", (_, stored, understood) => {
  // The result holds every preference, so only the named ones are compared.
  expect(readPreferences(stored)).toMatchObject(understood);
});
