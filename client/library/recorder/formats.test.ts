/*
 * Checks which recording formats are offered and what reason is given when there are none, against
 * made-up pages instead of the real browser.
 */
import { expect, test } from "vitest";
import {
  getFormatInfo,
  getRecordingUnsupportedReason,
  getSupportedFormats,
  isRecordingSupported,
} from "./formats.ts";

/**
 * Has all that recording requires; only the listed types count as supported, compared letter by
 * letter.
 */
const pageThatRecords = (...mimes: string[]) => ({
  isSecureContext: true,
  navigator: { mediaDevices: { getUserMedia: () => {} } },
  MediaRecorder: { isTypeSupported: (mime: string) => mimes.includes(mime) },
});

// In the first row both WebM types can be recorded, and the one with opus wins the label because
// it is listed first. In the third the browser writes WAV itself, so the own encoder is left out.
test.each([
  [
    ["audio/webm;codecs=opus", "audio/webm", "audio/ogg;codecs=opus"],
    ["own WAV", ".webm opus", ".ogg opus"],
  ],
  [
    ["audio/webm", "audio/mp4"],
    ["own WAV", ".webm", ".m4a"],
  ],
  [
    ["audio/mp4", "audio/wav"],
    ["WAV", ".m4a"],
  ],
  [[], ["own WAV"]],
])("where %j can be recorded, these are offered: %j", (mimes, offered) => {
  const formats = getSupportedFormats(pageThatRecords(...mimes));
  const names = formats.map(({ label, ext, mime, ownEncoder }) =>
    label === "WAV" ? `${ownEncoder ? "own " : ""}WAV` : ext + (mime.includes("opus") ? " opus" : ""),
  );
  expect(names).toEqual(offered);
});

test("a browser without a recorder of its own can record nothing, and says why", () => {
  // Takes the recorder out and keeps the rest, so that this is the first requirement to fail.
  const { MediaRecorder: _, ...page } = pageThatRecords();
  expect(getSupportedFormats(page)).toEqual([]);
  expect(isRecordingSupported(page)).toBe(false);
  expect(getRecordingUnsupportedReason(page)).toBe("MediaRecorder not available");
  // Plain http from another machine.
  expect(getRecordingUnsupportedReason({ isSecureContext: false, navigator: {} })).toBe(
    "Requires HTTPS (microphone not allowed over HTTP)",
  );
  expect(isRecordingSupported(pageThatRecords())).toBe(true);
});

test("a take's file is named after what is in it", () => {
  // An unknown type falls back to ".webm".
  expect(
    ["audio/webm;codecs=opus", "audio/mp4", "audio/wav", "?"].map((mime) => getFormatInfo(mime).ext),
  ).toEqual([".webm", ".m4a", ".wav", ".webm"]);
});
