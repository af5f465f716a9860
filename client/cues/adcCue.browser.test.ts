/*
 * Runs the `adc()` cue from firing to silence against a microphone that is replaced by a generated
 * tone or by a refusal. Each test gets a fresh drawing scope, and the signal `adc.amp` is read
 * after frames that the test runs itself. Covered are the end of a drawing, a lost device, levels
 * told by another device, jumps past the cue and edits of the cue's elements.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { get } from "../control/paramBus.ts";
import { runFrame } from "../core/frame.ts";
import { handleSocketMessage } from "../core/room.ts";
import { makeScope } from "../core/scope.ts";
import { fireCue } from "../engine/fireCue.ts";
import { updateCueElement } from "../engine/registerCue.ts";
import { jump, openScore } from "../engine/scoreForTests.ts";
import { isAudioAnalysisRunning } from "../sound/microphone.ts";
import { setVelmoraMute } from "../sound/mute.ts";
import { replaceDrawingScope } from "../state/project.ts";
import "./adcCue.ts";

const room = new AudioContext();
/**
 * The oscillator swings between -1 and 1, so the gain makes a peak of 0.5, the level expected
 * below.
 */
const tone = new GainNode(room, { gain: 0.5 });
const oscillator = new OscillatorNode(room, { frequency: 500 });
oscillator.connect(tone);
oscillator.start();

/** A device that hears the tone. */
function plugIn(): MediaStream {
  const device = new MediaStreamAudioDestinationNode(room);
  tone.connect(device);
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(device.stream);
  return device.stream;
}

function refuse(error: Error): void {
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockRejectedValue(error);
}

const level = (expected: number) =>
  vi.waitFor(async () => {
    // The signal is brought up to date by frames, so each attempt runs one before it reads.
    await runFrame(performance.now());
    expect(get("adc.amp")).toBeCloseTo(expected, 1);
  });
const notice = () => document.querySelector(".notice-message")?.textContent;

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  replaceDrawingScope(makeScope());
});
afterEach(() => {
  // Ends the scope, whose clean-up withdraws the cue's request, so that no listening carries over
  // into the next test.
  replaceDrawingScope(null);
  document.getElementById("velmora-notice")?.remove();
  setVelmoraMute(false);
  vi.restoreAllMocks();
});

test("signals follow what the device hears, also while it is muted, until another drawing is opened", async () => {
  const stream = plugIn();
  setVelmoraMute(true);
  await fireCue("adc()", { force: true });
  expect(isAudioAnalysisRunning()).toBe(true);
  await level(0.5);
  // With its only asker gone, the cue stops the analysis, which also ends the device's track.
  replaceDrawingScope(null);
  await vi.waitFor(() => expect(get("adc.amp")).toBe(0));
  expect([isAudioAnalysisRunning(), stream.getTracks()[0]!.readyState]).toEqual([false, "ended"]);
});

test("when the plug is pulled out, the score hears nothing until another device is there", async () => {
  const stream = plugIn();
  await fireCue("adc()", { force: true });
  await level(0.5);
  // Refusal has to be in place before the track ends, because the device is then asked for again.
  refuse(new DOMException("Requested device not found", "NotFoundError"));
  // Sent by hand, since a track stopped by code does not fire `ended`.
  stream.getTracks()[0]!.dispatchEvent(new Event("ended"));
  await vi.waitFor(() => expect(notice()).toMatch("no microphone"));
  expect([isAudioAnalysisRunning(), get("adc.amp")]).toEqual([false, 0]);
  plugIn();
  // Nothing fires the cue again: this event alone brings the sound back.
  navigator.mediaDevices.dispatchEvent(new Event("devicechange"));
  await level(0.5);
});

test("a device without a microphone hears what another one tells", async () => {
  const tell = (amp: number) => handleSocketMessage(JSON.stringify({ type: "room_level", amp }));
  refuse(new DOMException("Requested device not found", "NotFoundError"));
  tell(0.7);
  await fireCue("adc()", { force: true });
  await runFrame(performance.now());
  expect(get("adc.amp")).toBe(0.7);
  // A level told by another device does not last: without further news it falls back to 0.
  await level(0);
});

test("who joins behind the cue listens like the others, and reads once why that fails", async () => {
  refuse(new DOMException("Permission denied", "NotAllowedError"));
  await openScore('<rect data-velmora="adc()" x="100" width="50" height="20"/>');
  jump(50);
  // The cue begins at x 100, so at 50 it has not been passed and nobody is asked for the
  // microphone.
  expect(navigator.mediaDevices.getUserMedia).not.toHaveBeenCalled();
  jump(300);
  // The notice waits 1000 ms for word of another listening device, so the default patience of
  // `waitFor` would be too short.
  await vi.waitFor(() => expect(notice()).toMatch("may not use the microphone"), { timeout: 3000 });
  jump(50);
  // The element stays among the askers even after a refusal, so passing the cue again only adds it
  // once more and does not ask the browser.
  jump(300);
  expect(navigator.mediaDevices.getUserMedia).toHaveBeenCalledOnce();
});

test("a device listens for as long as a cue asks for it", async () => {
  const stream = plugIn();
  const carrier = (id: string) => `<rect id="${id}" data-velmora="adc()" x="100" width="50" height="20"/>`;
  await openScore(carrier("one") + carrier("other"));
  jump(300);
  await level(0.5);
  updateCueElement(document.getElementById("one"), "adc() osc(addr:bell)");
  // One of two askers leaves, and the track has to stay live for the other.
  updateCueElement(document.getElementById("other"), "osc(addr:bell)");
  await level(0.5);
  expect(stream.getTracks()[0]!.readyState).toBe("live");
  // Now the last asker leaves, the set is empty, and the analysis stops.
  updateCueElement(document.getElementById("one"), "osc(addr:bell)");
  await level(0);
  expect(stream.getTracks()[0]!.readyState).toBe("ended");
});
