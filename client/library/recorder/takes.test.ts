/*
 * Checks the recorder's helpers for file names, lengths, trimming and texts, which work on plain
 * values and need neither a page nor a server.
 */
import { expect, test } from "vitest";
import { takeFileName } from "./takeFileName.ts";
import { takeLengthMs } from "./takeLength.ts";
import { describeTake, describeTrim } from "./takeTexts.ts";
import { framesOf, isTrimmed, moveEdge, shareWithin, WHOLE } from "./trim.ts";

// Sixty letters are cut to forty before the date is added. Months count from 0 in Date, so the 2
// below is March.
test.each([
  ["Breath Study #2", "audio/wav", "breath-study-2_20250305.wav"],
  ["--Hello--World--", "audio/webm;codecs=opus", "hello-world_20250305.webm"],
  ["", "audio/mp4", "recording_20250305.m4a"],
  ["äöü", "audio/wav", "_20250305.wav"],
  ["x".repeat(60), "audio/ogg;codecs=opus", `${"x".repeat(40)}_20250305.ogg`],
])("the take %j of %s is stored as %s", (name, mime, file) => {
  // Half past midnight, where it is recorded.
  expect(takeFileName(name, mime, new Date(2025, 2, 5, 0, 30))).toBe(file);
});

// An empty field and a zero both fall back to 45 seconds, while 2 and 1000 are taken as numbers
// and then held within 5 and 300.
test.each([
  ["30", "", 30_000],
  ["custom", "", 45_000],
  ["custom", "0", 45_000],
  ["custom", "2", 5000],
  ["custom", "1000", 300_000],
  ["freewheel", "45", null],
])("a take of %s, with %j in the field, ends after %j ms", (choice, seconds, ms) => {
  expect(takeLengthMs(choice, seconds)).toBe(ms);
});

test("a take is cut at its edges, which never meet", () => {
  const cut = moveEdge(moveEdge(WHOLE, "from", 0.25), "to", 0.75);
  // 250.25 is rounded down and 750.75 up, so a frame that is only partly inside is kept.
  expect(framesOf(cut, 1001)).toEqual([250, 751]);
  // Places outside the cut are held at its edges; 0.5 gives (0.5 - 0.25) / 0.5 = 0.5.
  expect([0, 0.5, 0.75, 1].map((place) => shareWithin(cut, place))).toEqual([0, 0.5, 1, 1]);
  // An edge pushed past the other stops 0.005 before it.
  expect(moveEdge(cut, "from", 2).from).toBeCloseTo(0.745);
  expect(moveEdge(cut, "to", -1).to).toBeCloseTo(0.255);
  expect([0.0005, 0.002].map((from) => isTrimmed({ from, to: 1 }))).toEqual([false, true]);
  expect([0.9995, 0.998].map((to) => isTrimmed({ from: 0, to }))).toEqual([false, true]);
});

test("a take says how long it is and where it comes from", () => {
  const format = { mime: "audio/wav", label: "WAV", ext: ".wav", description: "" };
  // More than a minute, so the length is written 1:05.3 and not 65.3s.
  const sound = { duration: 65.3, numberOfChannels: 2, sampleRate: 44_100 };
  expect(describeTake({ format, inputs: [0, 1] }, sound, 16)).toBe(
    "1:05.3 │ wav │ 16bit │ stereo in 1+2 │ 44.1kHz",
  );
  // Nobody has seen a minute of 60 seconds.
  expect(describeTrim({ from: 0.5, to: 1 }, 119.96)).toBe("In: 1:00.0  |  Out: 2:00.0  |  Duration: 60.0s");
});
