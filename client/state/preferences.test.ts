/*
 * Listeners for four preferences, added once, write into one shared record; `news` hands that over
 * and empties it, so an expectation sees only what was told since the last call.
 */
import { afterEach, expect, test } from "vitest";
import { holdPreferences, onPreference, renewPreferences } from "./preferences.ts";

const told: Record<string, unknown> = {};
for (const key of ["darkMode", "requireAudioUnlock", "wheelSeekSensitivity", "playheadWidth"] as const)
  onPreference(key, (value) => {
    told[key] = value;
  });

/** What has been told since the last question. */
function news(): object {
  const all = { ...told };
  for (const key in told) delete told[key];
  return all;
}

afterEach(() => void news());

test("a change of one preference leaves all others to performers, and locks nobody out", () => {
  holdPreferences({ wheelSeekSensitivity: 3 });
  const usual = { darkMode: false, requireAudioUnlock: false, playheadWidth: 4 };
  expect(news()).toEqual({ ...usual, wheelSeekSensitivity: 3 });
  // The wheel's 3 equals the held 3, so it is not news; the lock does change but is filtered out,
  // which leaves the width, from 4 to 6.
  renewPreferences({ wheelSeekSensitivity: 3, playheadWidth: 6, requireAudioUnlock: true });
  expect(news()).toEqual({ playheadWidth: 6 });
});

test("a script's own preferences go over the project's, and dark mode ends unless it is named", () => {
  const apply: (given: object) => void = Reflect.get(globalThis, "applyPreferences");
  holdPreferences({ darkMode: true, wheelSeekSensitivity: 3 });
  news();
  // "fast" is not understood, so the held 3 stays and its listener hears nothing.
  apply({ playheadWidth: 8, wheelSeekSensitivity: "fast" });
  expect(news()).toEqual({ playheadWidth: 8, darkMode: false, requireAudioUnlock: false });
});
