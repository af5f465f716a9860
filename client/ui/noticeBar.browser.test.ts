/*
 * Checks that a notice's reading time runs only while it is uncovered, using fake timers and a
 * dialog that fills the window.
 */
import { afterEach, expect, test, vi } from "vitest";
import { element } from "./element.ts";
import { showNotice } from "./noticeBar.ts";

afterEach(() => vi.useRealTimers());

test("a notice beneath a dialog waits until it can be read", () => {
  vi.useFakeTimers();
  const isThere = () => document.getElementById("velmora-notice") !== null;
  const dialog = element("div", { style: "position: fixed; inset: 0; z-index: 2147483647" });
  document.body.append(dialog);
  showNotice("A sound is missing.");
  vi.advanceTimersByTime(60_000);
  expect(isThere()).toBe(true);

  dialog.remove();
  // The short text gets the minimum of 6000 ms, so one second is left here.
  vi.advanceTimersByTime(5000);
  expect(isThere()).toBe(true);
  vi.advanceTimersByTime(2000);
  expect(isThere()).toBe(false);
});
