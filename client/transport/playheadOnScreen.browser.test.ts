import { expect, test } from "vitest";
import { geometry } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { ensureWindowPlayheadX } from "./playheadOnScreen.ts";

test.each([
  ["horizontal", "left", innerWidth],
  ["vertical", "top", innerHeight],
] as const)("the playhead of a %s score is found where its line stands", (scrollMode, side, size) => {
  document.body.innerHTML = `<div><svg viewBox="0 0 1000 1000" style="position: fixed; width: 500px; height: 500px; ${side}: ${size / 2 - 100}px"></svg></div>`;
  Object.assign(geometry, {
    scrollMode,
    scoreWidth: 1000,
    playheadOffsetRatio: 0.5,
    scoreContainer: document.querySelector("div"),
  });
  ensureWindowPlayheadX();
  expect(transport.playheadX).toBeCloseTo(200);
  Object.assign(geometry, { scrollMode: "horizontal", scoreWidth: 0, scoreContainer: null });
});
