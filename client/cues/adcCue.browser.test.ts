import { afterEach, expect, test, vi } from "vitest";
import { get } from "../control/paramBus.ts";
import { runFrame } from "../core/frame.ts";
import { makeScope } from "../core/scope.ts";
import { fireCue } from "../engine/fireCue.ts";
import { sharedAudioCtx } from "../sound/graph/audioContext.ts";
import { isAudioAnalysisRunning } from "../sound/microphone.ts";
import { replaceDrawingScope } from "../state/project.ts";
import "./adcCue.ts";

afterEach(() => vi.restoreAllMocks());

test("signals follow what the device hears, until another drawing is opened", async () => {
  replaceDrawingScope(makeScope());
  const room = new MediaStreamAudioDestinationNode(sharedAudioCtx);
  const tone = new OscillatorNode(sharedAudioCtx, { frequency: 500 });
  tone.connect(new GainNode(sharedAudioCtx, { gain: 0.5 })).connect(room);
  tone.start();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(room.stream);

  await fireCue("adc()", { force: true });
  expect(isAudioAnalysisRunning()).toBe(true);
  await vi.waitFor(async () => {
    await runFrame(performance.now());
    expect(get("adc.amp")).toBeCloseTo(0.5, 1);
  });
  replaceDrawingScope(null);
  await vi.waitFor(() => expect(get("adc.amp")).toBe(0));
  expect([isAudioAnalysisRunning(), room.stream.getTracks()[0]!.readyState]).toEqual([false, "ended"]);
});

test("a performer reads why a device hears nothing", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockRejectedValue(new Error("Permission denied"));
  await fireCue("adc()", { force: true });
  expect(document.querySelector(".notice-message")!.textContent).toMatch("Permission denied");
  expect(isAudioAnalysisRunning()).toBe(false);
});
