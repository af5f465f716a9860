import { expect, test, vi } from "vitest";
import { openLineForTests } from "../core/openLineForTests.ts";
import { jump, openScore } from "../engine/scoreForTests.ts";
import { rewind, rewindToStart, togglePlay } from "./playback.ts";

const told = openLineForTests();

test("whoever presses Play at the end of the score reads why nothing moves", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  await openScore("");
  for (const [x, says] of [
    [500, undefined],
    [1000, expect.stringContaining("the end of the score")],
  ] as const) {
    jump(x);
    togglePlay();
    expect(document.querySelector("#velmora-notice .notice-message")?.textContent).toEqual(says);
    togglePlay();
  }
});

test("only who goes back to the start on purpose has all screens take back what performers have begun", async () => {
  await openScore("");
  jump(0);
  told.length = 0;
  rewind();
  rewindToStart();
  const jumps = told.filter(({ type }) => type === "jump");
  expect(jumps.map((message) => "elapsedTime" in message && message.elapsedTime)).toEqual([false, 0]);
});
