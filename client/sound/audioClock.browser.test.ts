/*
 * Checks that `outputDelay` follows the timestamps of the browser's output, and gives them up once
 * one lies too far ahead.
 */
import { afterEach, expect, test, vi } from "vitest";
import { outputDelay } from "./audioClock.ts";
import { sharedAudioCtx } from "./graph/audioContext.ts";

afterEach(() => vi.restoreAllMocks());

test("what a browser says of its output counts only as long as it can be right", async () => {
  await sharedAudioCtx.resume();
  await vi.waitFor(() => expect(sharedAudioCtx.currentTime).toBeGreaterThan(0.2));
  const say = vi.spyOn(sharedAudioCtx, "getOutputTimestamp");
  const heardAfter = (ms: number) => {
    const contextTime = sharedAudioCtx.currentTime - ms / 1000;
    say.mockReturnValue({ contextTime, performanceTime: performance.now() });
    return outputDelay();
  };
  // The middle of the last 15 readings counts, so 20 equal ones outweigh whatever was read before.
  for (let reading = 0; reading < 20; reading++) heardAfter(150);
  expect(heardAfter(150)).toBeGreaterThan(100);

  // A minute is beyond the 100 ms allowed, which ends the use of timestamps for good, so this step
  // comes last.
  say.mockReturnValue({
    contextTime: sharedAudioCtx.currentTime,
    performanceTime: performance.now() + 60_000,
  });
  expect(outputDelay()).toBeLessThan(50);
});
