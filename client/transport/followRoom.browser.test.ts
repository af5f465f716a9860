import { beforeEach, expect, test } from "vitest";
import { restartFrameTime, runFrame } from "../core/frame.ts";
import { handleSocketMessage } from "../core/room.ts";
import { geometry } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import "./advance.ts";
import "./followRoom.ts";
import { jumpTo } from "./playback.ts";

const hear = (message: object) => handleSocketMessage(JSON.stringify(message));

beforeEach(() => {
  document.body.innerHTML = `<span id="play-icon"></span>`;
  Object.assign(geometry, { scoreWidth: 1000, scrollReversed: false });
  Object.assign(transport, { duration: 100_000, playheadX: 0, isPlaying: false, speedMultiplier: 1 });
});

test("a jump in a playing room holds, though the room's clock was last heard before it", async () => {
  const clock = performance.now();
  hear({ type: "time_pong", t0: clock, serverNow: clock });
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, startTimestamp: clock - 70_000 };
  hear({ type: "sync", state: { ...state, project: "tide", scoreWidth: 1000, duration: 100_000 } });
  expect(transport.playheadX).toBeCloseTo(700, 0);

  hear({ type: "jump", playheadX: 200, elapsedTime: 20_000 });
  restartFrameTime();
  for (const frame of [0, 16, 32]) await runFrame(performance.now() + frame);
  expect(transport.playheadX).toBeCloseTo(200, 0);
});

test("a page without a connection stays where its performer puts it", async () => {
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, project: "tide" };
  hear({ type: "sync", state: { ...state, scoreWidth: 1000, duration: 100_000 } });
  jumpTo(200, "mark");
  restartFrameTime();
  for (const frame of [0, 16, 32]) await runFrame(performance.now() + frame);
  expect(transport.playheadX).toBeCloseTo(200, 0);
});
