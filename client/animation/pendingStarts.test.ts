import { beforeEach, expect, test, vi } from "vitest";
import { cancelAllPendingStarts, scheduleCueStart } from "./pendingStarts.ts";

const element = {} as Element;
const started: string[] = [];
const schedule = (name: string, cfg: object, uid = "r1") =>
  scheduleCueStart(cfg, element, () => started.push(name), uid);

beforeEach(() => {
  started.length = 0;
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("a start waits its seconds, and a new one takes its place", () => {
  schedule("first", { start: 3 });
  schedule("other", { start: "2" }, "r2");
  vi.advanceTimersByTime(1000);
  schedule("second", { start: 3 });
  vi.advanceTimersByTime(2999);
  expect(started).toEqual(["other"]);
  vi.advanceTimersByTime(1);
  expect(started).toEqual(["other", "second"]);
  schedule("late", { start: 3 });
  schedule("now", {});
  schedule("never", { start: 1 }, "r2");
  cancelAllPendingStarts();
  vi.runAllTimers();
  expect(started).toEqual(["other", "second", "now"]);
});

test("an armed animation fades to its waiting look, unless a performer let it go meanwhile", () => {
  const armed = {
    start: 2,
    _armed: true,
    _startBlocked: true,
    _applyPrestateOnStart: () => started.push("ghost"),
  };
  schedule("a", armed);
  vi.advanceTimersByTime(2000);
  schedule("b", armed);
  armed._startBlocked = false;
  vi.advanceTimersByTime(2000);
  expect(started).toEqual(["ghost", "b"]);
});
