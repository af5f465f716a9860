/*
 * Proves that background ticks alone can run a task of `runAfter`, and that a task called off
 * stays silent.
 */
import { afterEach, expect, test, vi } from "vitest";
import { initBackgroundClock } from "./backgroundClock.ts";
import { callOff, runAfter } from "./runAfter.ts";

afterEach(() => {
  vi.restoreAllMocks();
  Reflect.deleteProperty(document, "hidden");
  document.dispatchEvent(new Event("visibilitychange"));
});

test("in a hidden page, whose own timers are late, a task still comes at its time and once", async () => {
  // These timers never fire, so only a tick can run the task.
  const lateTimers = vi.spyOn(globalThis, "setTimeout").mockReturnValue(1 as never);
  const done = vi.fn();
  const calledOff = vi.fn();
  runAfter(30, done);
  // Timers are the keys of the waiting tasks: with 1 again, the second task would replace the
  // first.
  lateTimers.mockReturnValue(2 as never);
  callOff(runAfter(30, calledOff));
  lateTimers.mockRestore();

  initBackgroundClock();
  Object.defineProperty(document, "hidden", { value: true, configurable: true });
  document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(done).toHaveBeenCalled());
  // Leaves time for further ticks, which would expose a second run.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(done).toHaveBeenCalledTimes(1);
  expect(calledOff).not.toHaveBeenCalled();
});
