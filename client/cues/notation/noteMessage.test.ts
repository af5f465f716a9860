/*
 * Checks the OSC messages that notes and glisses send, and which sources a note answers.
 */
import { expect, test } from "vitest";
import { parsePitch } from "../../parser/pitch.ts";
import { answers, describePitch, glissMessage, type NotePayload, noteMessage } from "./noteMessage.ts";

/**
 * The text must be readable, since `describePitch` needs a pitch.
 */
function note(pitch: string, index: number, staveIdx?: number): NotePayload {
  return { uid: "staffA", staveIdx, index, ...describePitch(parsePitch(pitch)!) };
}

test("a note tells its place, pitch, look and name", () => {
  expect(noteMessage(note("~A4+50", 2), "/synth/note/{i}")).toEqual({
    addr: "/synth/note/2",
    args: [2, 69.5, 452.893, 50, "filled", "A4+50"],
  });
  // With a stave index the message leaves out the notehead, so "open" does not appear.
  expect(noteMessage(note("~A4", 0, 1), "/sys/{s}/{i}", "open")).toEqual({
    addr: "/sys/1/0",
    args: [1, 0, 69, 440, 0, "A4"],
  });
});

// A trailing "/note" is replaced; other addresses get "-gliss" added, and {i} becomes the index of
// the first note, 2.
test.each([
  ["/velmora/notation/staffA/note", "/velmora/notation/staffA/gliss"],
  ["/synth/note/{i}", "/synth/note/2-gliss"],
])("the glisses of notes at %s go to %s", (address, expected) => {
  const ends = { id: 7, from: note("~A4", 2), to: note("~A5", 3), distance: 40.126 };
  expect(glissMessage(ends, address)).toEqual({
    addr: expected,
    args: ["7", 69, 81, 440, 880, 40.13, "straight", "A4", "A5"],
  });
});

// Without a click default a note answers, so only note 1 is silent; the playhead default silences
// the notes except 2.
test("a note's own switch comes before its stave's, and objects play every note", () => {
  const edits = {
    oscPlayheadDefault: false,
    oscPlayheadOverrides: { 2: true },
    oscClickOverrides: { 1: false },
  };
  const heard = (source: "playhead" | "click" | "probe") =>
    [0, 1, 2].filter((index) => answers(source, index, edits));
  expect([heard("playhead"), heard("click"), heard("probe")]).toEqual([[2], [0, 2], [0, 1, 2]]);
});
