import { afterEach, expect, test, vi } from "vitest";
import { openScore } from "../engine/scoreForTests.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";
import { wakeFor } from "./wakeFor.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const notices = () => Array.from(document.querySelectorAll(".notice-bar"), ({ textContent }) => textContent);

test("a page that a call has silenced asks for a touch, or says who has its sound, until it is back", async () => {
  await openScore(`<rect data-velmora="video(file:a, audio:1)" width="10" height="10"/>`);
  await sharedAudioCtx.resume();
  await vi.waitFor(() => expect(sharedAudioCtx.currentTime).toBeGreaterThan(0));
  const refused = vi
    .spyOn(sharedAudioCtx, "resume")
    .mockRejectedValue(new DOMException("", "InvalidStateError"));
  await AudioContext.prototype.suspend.call(sharedAudioCtx);
  await vi.waitFor(
    () => expect(notices()).toEqual([expect.stringContaining("Touch this screen once")]),
    9000,
  );
  document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
  await vi.waitFor(() => expect(notices()).toEqual([expect.stringContaining("A call or another app")]), 9000);
  refused.mockRestore();
  sharedAudioCtx.dispatchEvent(new Event("statechange"));
  await vi.waitFor(() => expect([sharedAudioCtx.state, notices()]).toEqual(["running", []]));
});

test("a device with nothing to sound with asks for a touch once, and then says what is missing", async () => {
  await sharedAudioCtx.suspend();
  vi.spyOn(sharedAudioCtx, "resume").mockReturnValue(new Promise(() => {}));
  // WebKit also names none where a touch would help.
  vi.spyOn(sharedAudioCtx.destination, "maxChannelCount", "get").mockReturnValue(0);
  const notices = () => Array.from(document.querySelectorAll(".notice-bar"), ({ id }) => id);
  expect([await wakeFor("a bell"), notices()]).toEqual([false, ["touch-notice"]]);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
  vi.advanceTimersByTime(3000);
  vi.useRealTimers();
  expect(notices()).toEqual(["velmora-notice"]);
  expect([await wakeFor("a bell"), notices()]).toEqual([false, ["velmora-notice"]]);
});
