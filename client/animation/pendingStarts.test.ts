import { beforeEach, expect, test, vi } from "vitest";
import { makeScope } from "../core/scope.ts";
import { cancelPendingStartByUid, scheduleCueStart } from "./pendingStarts.ts";

const started: string[] = [];
const schedule = (name: string, seconds: number, uid = "r1", scope = makeScope()) =>
  scheduleCueStart(seconds, () => started.push(name), uid, scope);

beforeEach(() => {
  started.length = 0;
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("a start waits its seconds, and a new one takes its place", () => {
  schedule("first", 3);
  schedule("other", 2, "r2");
  vi.advanceTimersByTime(1000);
  schedule("second", 3);
  vi.advanceTimersByTime(2999);
  expect(started).toEqual(["other"]);
  vi.advanceTimersByTime(1);
  expect(started).toEqual(["other", "second"]);
  schedule("late", 3);
  schedule("now", 0);
  schedule("never", 1, "r2");
  cancelPendingStartByUid("r2");
  vi.runAllTimers();
  expect(started).toEqual(["other", "second", "now"]);
});

test("nothing starts in a drawing that has gone", () => {
  const scope = makeScope();
  schedule("late", 3, "r1", scope);
  scope.dispose();
  vi.runAllTimers();
  expect(started).toEqual([]);
});
