/*
 * Drives the real recording dialog in a browser, with only the request for the microphone replaced
 * by generated streams or a refusal. The tests act through clicks and keys and follow the recorder
 * by its status text. They share one document, so each closes its dialog before it ends.
 */
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { startFrames } from "../../core/frame.ts";
import { showRecordingModal } from "./showRecordingModal.ts";

beforeAll(startFrames);
afterEach(() => vi.restoreAllMocks());

/** A microphone that hears a steady tone in each of its channels. */
function makeMicrophone(...levels: readonly number[]) {
  const context = new AudioContext();
  const output = new MediaStreamAudioDestinationNode(context, { channelCount: levels.length });
  const merger = new ChannelMergerNode(context, { numberOfInputs: levels.length });
  // Each level becomes a constant signal on its own channel: makeMicrophone(0.5) has one channel
  // that stays at 0.5.
  for (const [channel, offset] of levels.entries()) {
    const tone = new ConstantSourceNode(context, { offset });
    tone.connect(merger, 0, channel);
    tone.start();
  }
  merger.connect(output);
  return output.stream;
}

const press = (text: string) =>
  [...document.querySelectorAll("button")].find((button) => button.textContent === text)?.click();
/**
 * Ten seconds leave room for the five of the countdown.
 */
const says = (text: string) =>
  vi.waitFor(() => expect(document.querySelector(".recorder-status")?.textContent).toBe(text), 10_000);

test("a microphone that opens after the dialog has closed is closed at once", async () => {
  const stream = makeMicrophone(0.5);
  let allow = (_: MediaStream) => {};
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockReturnValue(
    new Promise((resolve) => {
      // Keeps the request open until the test answers it, which is after the dialog has closed.
      allow = resolve;
    }),
  );
  const result = showRecordingModal();
  await vi.waitFor(() => expect(document.querySelector("#audio-recorder")).not.toBeNull());
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect(await result).toBeNull();
  expect(document.querySelector("#audio-recorder")).toBeNull();
  // The recorder finds its scope ended and has to close the stream that it no longer wants.
  allow(stream);
  await vi.waitFor(() => expect(stream.getTracks()[0]?.readyState).toBe("ended"));
});

test("nobody plays into a microphone that was unplugged during the countdown", async () => {
  const stream = makeMicrophone(0.5);
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  void showRecordingModal();
  await says("Set levels, then click to record");
  document.querySelector<HTMLElement>(".record-button")!.click();
  await says("Get ready...");
  // Stopping a track from code fires no "ended" event, so the recorder notices only when it checks
  // the input after the countdown.
  for (const track of stream.getTracks()) track.stop();
  await says("Error: The microphone has gone.");
  press("Cancel");
});

test("who is refused the microphone hears why, and can try again", async () => {
  const ask = vi
    .spyOn(navigator.mediaDevices, "getUserMedia")
    .mockRejectedValue(new Error("Permission denied"));
  void showRecordingModal();
  await says("Click to start recording (mic access needed)");
  const control = document.querySelector<HTMLElement>(".record-button")!;
  control.click();
  await says("Error: Permission denied");
  const stream = makeMicrophone(0.5);
  ask.mockResolvedValue(stream);
  control.click();
  await says("Get ready...");
  // A second click during the countdown calls it off, which must also release the microphone.
  control.click();
  await says("Click to start recording");
  expect(stream.getTracks()[0]?.readyState).toBe("ended");
  press("Cancel");
});
