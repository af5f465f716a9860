/*
 * Checks when `nextFrames` resolves, in a painted page and in a hidden one where only background
 * ticks can move it on.
 */
import { afterEach, expect, test, vi } from "vitest";
import { initBackgroundClock } from "./backgroundClock.ts";
import { nextFrames } from "./waitForFrames.ts";

afterEach(() => {
  vi.restoreAllMocks();
  Reflect.deleteProperty(document, "hidden");
  document.dispatchEvent(new Event("visibilitychange"));
});

test("what waits for a frame goes on once it can be seen", async () => {
  const order: string[] = [];
  const goesOn = nextFrames(1).then(() => order.push("goes on"));
  // Requested after the one inside `nextFrames`, yet it runs first, since that one defers its end
  // by a timeout until the frame's callbacks are over.
  requestAnimationFrame(() => order.push("the frame is not painted yet"));
  await goesOn;
  expect(order).toEqual(["the frame is not painted yet", "goes on"]);
});

test("a hidden page, which is never painted, waits no longer than others", async () => {
  vi.spyOn(window, "requestAnimationFrame").mockReturnValue(1);
  initBackgroundClock();
  Object.defineProperty(document, "hidden", { value: true, configurable: true });
  document.dispatchEvent(new Event("visibilitychange"));
  const start = performance.now();
  await nextFrames(10);
  // Without ticks, each of the ten frames would last its full 1000 ms, about 10 s in all.
  expect(performance.now() - start).toBeLessThan(5000);
});
