import { afterEach, expect, test, vi } from "vitest";
import { sharedAudioCtx } from "./graph/audioContext.ts";
import { wakeFor } from "./wakeFor.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("a device with nothing to sound with asks for a touch once, and then says what is missing", async () => {
  await sharedAudioCtx.suspend();
  vi.spyOn(sharedAudioCtx, "resume").mockReturnValue(new Promise(() => {}));
  const notices = () => Array.from(document.querySelectorAll(".notice-bar"), ({ id }) => id);
  expect([await wakeFor("a bell"), notices()]).toEqual([false, ["touch-notice"]]);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  document.body.dispatchEvent(new PointerEvent("pointerup", { bubbles: true }));
  vi.advanceTimersByTime(3000);
  vi.useRealTimers();
  expect(notices()).toEqual(["velmora-notice"]);
  expect([await wakeFor("a bell"), notices()]).toEqual([false, ["velmora-notice"]]);
});
