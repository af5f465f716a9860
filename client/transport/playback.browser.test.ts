import { expect, test, vi } from "vitest";
import { jump, openScore } from "../engine/scoreForTests.ts";
import { togglePlay } from "./playback.ts";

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
