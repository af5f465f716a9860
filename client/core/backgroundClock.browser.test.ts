/*
 * Checks that the frame slots go on when the browser gives no animation frames, and that one clock
 * hands over to the other without doubling. Hiding is played by shadowing `document.hidden` and
 * sending the event, a covered page by a `requestAnimationFrame` that never calls back. The loop
 * and the clock keep their state from test to test, so the page is shown again after each.
 */
import { afterEach, expect, test, vi } from "vitest";
import { initBackgroundClock, isBackgroundClockActive, onBackgroundTick } from "./backgroundClock.ts";
import { startFrames, watchFrame } from "./frame.ts";

function hidePage(hidden: boolean): void {
  Object.defineProperty(document, "hidden", { value: hidden, configurable: true });
  document.dispatchEvent(new Event("visibilitychange"));
}

afterEach(() => {
  // Deleting the own property brings back the browser's getter; the event then ends the worker.
  Reflect.deleteProperty(document, "hidden");
  document.dispatchEvent(new Event("visibilitychange"));
  vi.restoreAllMocks();
});

test("a hidden page keeps its frames, and a page that returns has one chain of them", async () => {
  const steps: number[] = [];
  const seen = watchFrame("advance", ({ dt }) => void steps.push(dt));
  const askForFrame = vi.spyOn(window, "requestAnimationFrame");
  initBackgroundClock();
  startFrames();

  hidePage(true);
  askForFrame.mockClear();
  steps.length = 0;
  expect(isBackgroundClockActive()).toBe(true);
  await vi.waitFor(() => expect(steps.length).toBeGreaterThan(10), { timeout: 5000 });
  expect(askForFrame).not.toHaveBeenCalled();

  hidePage(false);
  expect(isBackgroundClockActive()).toBe(false);
  expect(askForFrame).toHaveBeenCalledTimes(1);
  seen();
});

test("a covered page that is given no frames goes on, although nobody says that it is hidden", async () => {
  const steps: number[] = [];
  const leave = watchFrame("advance", ({ dt }) => void steps.push(dt));
  const giveFrame = vi.spyOn(window, "requestAnimationFrame").mockReturnValue(1);
  initBackgroundClock();
  startFrames();
  await vi.waitFor(() => expect(steps.length).toBeGreaterThan(10), { timeout: 5000 });
  // The worker starts when a frame is owed for over 100 ms at two looks, 100 ms apart: a gap of up
  // to some 300 ms.
  expect(Math.max(...steps)).toBeLessThan(0.5);

  const [lastAsked] = giveFrame.mock.lastCall!;
  // Restored first, because the frame given by hand ends by asking for the next one.
  giveFrame.mockRestore();
  lastAsked(performance.now());
  await vi.waitFor(() => expect(isBackgroundClockActive()).toBe(false));
  leave();
});

test("a subscriber that fails stops nobody, and one that has left is not called", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const gone = vi.fn();
  const last = vi.fn();
  const ends = [
    onBackgroundTick(() => {
      throw new Error("lost");
    }),
    onBackgroundTick(gone),
    onBackgroundTick(last),
  ];
  ends[1]!();
  hidePage(true);
  await vi.waitFor(() => expect(last).toHaveBeenCalled());
  expect(gone).not.toHaveBeenCalled();
  for (const end of ends) end();
});
