/*
 * Pins down the wording and the name rules of the library's texts. Dates are matched loosely, as
 * their form follows the machine's locale.
 */
import { expect, test } from "vitest";
import { askToTrashFolder, describeFile, folderNameOf, isFileInUse, splitName } from "./fileTexts.ts";

test.each([
  [{ duration: 65, channels: 2 }, "1:05.0 │ stereo"],
  [{ duration: 5, channels: 6 }, "5.0s │ 6ch"],
  [{ duration: 0, channels: 1, mtime: new Date(2024, 2, 5, 9).getTime() }, /^mono │ Tue .*5/],
  [{}, ""],
])("a file with %j is described as %s", (facts, text) => {
  expect(describeFile(facts)).toEqual(typeof text === "string" ? text : expect.stringMatching(text));
});

// Each run of other characters becomes one hyphen, then hyphens at the ends go: "a_b c!" turns
// into "a_b-c-" and then "a_b-c". "../.." shrinks to a single hyphen and so to nothing, which
// keeps a typed path from leaving its folder.
test.each([
  ["My Samples!", "My-Samples"],
  ["--a--", "a"],
  ["a_b c!", "a_b-c"],
  ["äö", ""],
  ["../..", ""],
])("a folder typed as %j is made as %j", (typed, name) => {
  expect(folderNameOf(typed)).toBe(name);
});

test.each([
  [1, 2, 'Folder "x" contains 1 file and 2 subfolders.\n\nMove entire folder to trash?'],
  [2, 0, 'Folder "x" contains 2 files.\n\nMove entire folder to trash?'],
  [0, 0, 'Move folder "x" to trash?'],
])("a folder with %i files and %i folders", (files, folders, question) => {
  expect(askToTrashFolder("x", files, folders)).toBe(question);
});

// Whole paths are compared without their audio ending, so "drums" does not mark "drums/snare.wav",
// nor does "loops/a.MP3" mark "a.wav".
test("a file is in use by whatever ending a cue gives it, and not through its folder", () => {
  const inUse = (path: string) =>
    ["kick", "drums", "loops/a.MP3"].filter((used) => isFileInUse(path, [used]));
  expect(["kick.wav", "kick.flac", "drums/snare.wav", "loops/a.wav", "a.wav"].map(inUse)).toEqual([
    ["kick"],
    ["kick"],
    [],
    ["loops/a.MP3"],
    [],
  ]);
  expect(["a.b.wav", ".wav", "take"].map(splitName)).toEqual([
    ["a.b", ".wav"],
    [".wav", ""],
    ["take", ""],
  ]);
});
