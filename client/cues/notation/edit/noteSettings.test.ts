/*
 * Checks that `withSettings` and `settingsOf` undo each other, for a lone staff as for a stave of
 * a system, and that a note's settings stay apart from its neighbour's and from the defaults of
 * its stave.
 */
import { expect, test } from "vitest";
import type { NotationSavedEntry } from "../savedEdits.ts";
import { type NoteSettings, settingsOf, withSettings } from "./noteSettings.ts";

/**
 * What a note without any saved edits answers, and so what resetting one must lead back to.
 */
const PLAIN = settingsOf({}, { stave: undefined, index: 0 });
const RICH: NoteSettings = {
  notehead: "x",
  articulations: ["staccato", "accent"],
  dynamic: "sub. p",
  gliss: "wavy",
  sample: "bells/a.wav",
  click: false,
  playhead: true,
  extent: "60",
  extentStyle: "arrow",
};

test.each([undefined, 1])(
  "what is set for a note of stave %s is there again, and its neighbours are untouched",
  (stave) => {
    const place = { stave, index: 2 };
    const neighbour = { stave, index: 1 };
    const before = withSettings({}, neighbour, { ...PLAIN, dynamic: "pp", gliss: "dashed" });
    const after = withSettings(before, place, RICH);
    expect(settingsOf(after, place)).toEqual(RICH);
    expect(settingsOf(after, neighbour)).toMatchObject({
      notehead: "filled",
      dynamic: "pp",
      gliss: "dashed",
    });
    expect(settingsOf(withSettings(after, place, PLAIN), place)).toEqual(PLAIN);
  },
);

test("a switch of the whole stave is overridden only where a note differs", () => {
  const saved: NotationSavedEntry = {
    oscPlayheadDefault: false,
    samples: { 0: { src: "a.wav", gain: 0.5 } },
  };
  const place = { stave: undefined, index: 0 };
  const settings = settingsOf(saved, place);
  expect(settings.playhead).toBe(false);
  // Writing back what was read must not turn the stave's default into an override for this note.
  expect(withSettings(saved, place, settings).oscPlayheadOverrides).toBeUndefined();
  // The form knows only the sound file, so the saved gain of 0.5 has to outlast the change of
  // `src`.
  expect(withSettings(saved, place, { ...settings, playhead: true, sample: "b.wav" })).toMatchObject({
    oscPlayheadOverrides: { 0: true },
    samples: { 0: { src: "b.wav", gain: 0.5 } },
  });
});
