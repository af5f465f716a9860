/*
 * Drives the loader card through the functions the page uses and reads the outcome from the DOM.
 * The module's state outlives a test, so each one begins with `showLoader`, which clears tasks,
 * lines and pending hides. Fake timers step through the hide delay.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  advanceTask,
  completeTask,
  hideLoader,
  registerTask,
  showLoader,
  updateLoader,
} from "./loadOverlay.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const overlay = () => document.getElementById("velmora-loader")!;
const isAside = () => overlay().classList.contains("is-aside");
const isShown = () => overlay().classList.contains("visible");
const barWidth = () => overlay().querySelector<HTMLElement>(".velmora-loader-progress-bar")!.style.width;
const lines = () =>
  [...overlay().querySelectorAll(".msg")].map((line) => `${line.className}: ${line.textContent}`);
const subtitle = () => overlay().querySelector(".velmora-loader-subtitle")?.textContent;

test("shows the last five stages and the project's name as text", () => {
  showLoader("<b>Nacht</b>");
  expect(overlay().querySelector(".velmora-loader-project")!.textContent).toBe('Loading "<b>Nacht</b>"');
  // Six stages go in and the log holds five, so stage 0 has dropped out. The empty message below
  // moves only the bar, and with no task registered 62 is drawn as it is.
  for (const [stage, progress] of [5, 15, 25, 30, 35, 50].entries()) updateLoader(`stage ${stage}`, progress);
  updateLoader("", 62);
  expect(lines()).toEqual([
    "msg done: stage 1",
    "msg done: stage 2",
    "msg done: stage 3",
    "msg done: stage 4",
    "msg active: stage 5",
  ]);
  expect(barWidth()).toBe("62%");
});

test("steps aside until the last sound has arrived, and counts them", () => {
  showLoader("Nacht");
  updateLoader("Loading score...", 30);
  for (const name of ["a", "b", "c"]) registerTask(`audio:${name}.wav`);
  registerTask("fonts");
  updateLoader("Ready", 100);
  hideLoader();
  vi.advanceTimersByTime(5000);
  // The fonts are not a sound, so the card still covers the page however long that takes.
  expect([isShown(), isAside()]).toEqual([true, false]);
  completeTask("fonts");
  expect([isShown(), isAside()]).toEqual([true, true]);
  completeTask("audio:a.wav");
  // The second call finds the id gone and counts nothing, as does an id that was never registered.
  completeTask("audio:a.wav");
  completeTask("never registered");
  expect(lines()).toEqual(["msg active: Loading audio files... (1/3)"]);
  expect(subtitle()).toBe("2 files remaining...");
  // Two of four tasks are done, fonts and a. Once aside, the tasks have the whole bar; half of b
  // then makes 2.5 / 4.
  expect(barWidth()).toBe("50%");
  advanceTask("audio:b.wav", 0.5);
  expect(barWidth()).toBe("62.5%");
  completeTask("audio:b.wav");
  completeTask("audio:c.wav");
  expect(lines()).toEqual(["msg done: Loaded 3 audio files"]);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(300);
  expect(isShown()).toBe(false);
});

test("a task that begins while the card is about to go keeps it up", () => {
  showLoader("Nacht");
  hideLoader();
  // Still within the 300 ms, so the hide timer is running when the task arrives; it finds the task
  // and waits instead.
  vi.advanceTimersByTime(200);
  registerTask("audio:late.wav");
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(true);
  completeTask("audio:late.wav");
  vi.advanceTimersByTime(300);
  expect(isShown()).toBe(false);
});

test("the timers of an overtaken load leave the next one's card alone", () => {
  showLoader("first");
  hideLoader();
  vi.advanceTimersByTime(100);
  showLoader("second");
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(true);
});
