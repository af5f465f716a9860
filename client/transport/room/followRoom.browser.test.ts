import { afterEach, beforeEach, expect, type MockInstance, test, vi } from "vitest";
import { restartFrameTime, runFrame } from "../../core/frame.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import "../advance.ts";
import "./agreeOnSpeed.ts";
import { during } from "../../core/happening.ts";
import { leadsOn, passageNow } from "../jumps/eventIdentity.ts";
import { onRelocate, relocate } from "../jumps/relocate.ts";
import { playOrPause } from "../pages/returnToScore.ts";
import { jumpTo } from "../playback.ts";
import { setPlaying } from "../playState.ts";
import { setSpeedCueMap } from "../speed/speedMarkers.ts";
import { hasRoomBegun } from "./followRoom.ts";

const hear = (message: object) => handleSocketMessage(JSON.stringify(message));

let clock: MockInstance<() => number>;

beforeEach(() => {
  clock = vi.spyOn(performance, "now").mockReturnValue(5000);
  document.body.innerHTML = `<span id="play-icon"></span>`;
  Object.assign(geometry, { scoreWidth: 1000, scrollReversed: false });
  Object.assign(transport, { duration: 100_000, playheadX: 0, isPlaying: false, speedMultiplier: 1 });
});
afterEach(() => clock.mockRestore());

test("a jump in a playing room holds, though the room's clock was last heard before it", async () => {
  const now = performance.now();
  hear({ type: "time_pong", t0: now, serverNow: now });
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, startTimestamp: now - 70_000 };
  hear({ type: "sync", state: { ...state, project: "tide", scoreWidth: 1000, duration: 100_000 } });
  expect(transport.playheadX).toBeCloseTo(700, 0);

  hear({ type: "jump", playheadX: 200, elapsedTime: 20_000 });
  restartFrameTime();
  for (const frame of [0, 16, 32]) await runFrame(performance.now() + frame);
  expect(transport.playheadX).toBeCloseTo(200, 0);
});

test("a room that has yet to learn how long the score is leaves its length alone", () => {
  hear({ type: "sync", state: { project: "tide", scoreWidth: 0, duration: 600_000 } });
  expect(transport.duration).toBe(100_000);
  hear({ type: "sync", state: { project: "tide", scoreWidth: 1000, duration: 90_000 } });
  expect(transport.duration).toBe(90_000);
});

test("of two who press Pause together, neither has the score play on", () => {
  transport.isPlaying = true;
  hear({ type: "pause" });
  playOrPause();
  expect(transport.isPlaying).toBe(false);
  clock.mockReturnValue(5500);
  playOrPause();
  expect(transport.isPlaying).toBe(true);
});

test("Pause counts as soon as the score goes on after a rest of its own", () => {
  setPlaying(true, "pause cue");
  playOrPause();
  expect(transport.isPlaying).toBe(false);
});

test("a page without a connection stays where its performer puts it", async () => {
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, project: "tide" };
  hear({ type: "sync", state: { ...state, scoreWidth: 1000, duration: 100_000 } });
  jumpTo(200, "mark");
  restartFrameTime();
  for (const frame of [0, 16, 32]) await runFrame(performance.now() + frame);
  expect(transport.playheadX).toBeCloseTo(200, 0);
});

test("a page that misses the room's start is with it by its first step", async () => {
  const state = { isPlaying: true, playheadX: 100, elapsedTime: 10_000, project: "tide" };
  hear({ type: "sync", state: { ...state, scoreWidth: 1000, duration: 100_000 } });
  const start = performance.now();
  await runFrame(start + 300);
  await runFrame(start + 316);
  expect(transport.elapsedTime).toBeCloseTo(10_316, -1);
});

test("a device that wakes does not play its sleep: it goes where the room would be, and nothing on the way fires", async () => {
  hear({ type: "sync", state: { isPlaying: false } });
  transport.isPlaying = true;
  const jumps: string[] = [];
  const stopListening = onRelocate(({ cause, x }) => void jumps.push(`${cause} to ${Math.round(x)}`));
  restartFrameTime();
  for (const frame of [0, 20, 1020]) await runFrame(performance.now() + frame);
  expect(jumps).toEqual([]);
  await runFrame(performance.now() + 31_020);
  expect(jumps).toEqual(["room clock to 310"]);
  stopListening();
});

test("a page that opens a piece keeps the speed of that piece, which the room has yet to hear", () => {
  project.currentProject = "tide";
  transport.speedMultiplier = 2;
  const state = { project: "tide", speedMultiplier: 1 };
  const speedAfter = (isNew: boolean) => {
    hear({ type: "sync", state: { ...state, isNew }, isInitialSync: true });
    return transport.speedMultiplier;
  };
  expect([speedAfter(true), speedAfter(false)]).toEqual([2, 1]);
  project.currentProject = undefined;
});

test("the speed that the room goes on naming holds; one that has just been chosen here is not undone", () => {
  const speedAfter = (ms: number, speedMultiplier: number) => {
    clock.mockReturnValue(performance.now() + ms);
    hear({ type: "sync", state: { project: "tide", speedMultiplier } });
    return transport.speedMultiplier;
  };
  transport.speedMultiplier = 2;
  expect([speedAfter(0, 0.5), speedAfter(900, 0.5)]).toEqual([2, 2]);
  transport.speedMultiplier = 3;
  expect([speedAfter(250, 0.5), speedAfter(900, 0.5), speedAfter(250, 0.5)]).toEqual([3, 3, 0.5]);
});

test("a page that opens the next project hears no more of the last one, and begins with the first word on its own", () => {
  const state = { playheadX: 700, elapsedTime: 70_000, scoreWidth: 1000, duration: 100_000, isPlaying: true };
  const look = () => [transport.isPlaying, Math.round(transport.playheadX), transport.speedMultiplier];
  hear({ type: "sync", state: { ...state, project: "tide", speedMultiplier: 0.5 }, isInitialSync: true });
  expect([look(), hasRoomBegun()]).toEqual([[true, 700, 0.5], true]);
  project.currentProject = "reef";
  Object.assign(transport, { isPlaying: false, playheadX: 0, speedMultiplier: 2 });
  hear({ type: "sync", state: { ...state, project: "tide", speedMultiplier: 0.5 } });
  hear({ type: "jump", playheadX: 300, elapsedTime: 30_000 });
  hear({ type: "set_speed_multiplier", multiplier: 0.25 });
  expect(look()).toEqual([false, 0, 2]);
  hear({ type: "sync", state: { ...state, project: "reef", speedMultiplier: 3 }, isInitialSync: true });
  expect(look()).toEqual([true, 700, 3]);
  project.currentProject = undefined;
});

test("a playing score stands still under another performer's hand, and plays on from where that ends", async () => {
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, project: "tide" };
  const frames = async () => {
    restartFrameTime();
    for (const frame of [0, 20, 40]) await runFrame(performance.now() + frame);
    return transport.playheadX;
  };
  hear({ type: "sync", state: { ...state, scoreWidth: 1000, duration: 10_000 } });
  hear({ type: "jump", playheadX: 300, elapsedTime: 3000, source: "touch-drag" });
  expect(await frames()).toBe(300);
  hear({ type: "jump", playheadX: 300, elapsedTime: 3000, source: "touch-drag-end" });
  expect(await frames()).toBeGreaterThan(300);
});

test("where another performer goes, the passage begins anew, however near that is; the score's own jump is made once", () => {
  const jumps: string[] = [];
  const stopListening = onRelocate(({ cause, x }) => void jumps.push(`${cause} to ${x}`));
  const event = { ...passageNow(), cue: "text" };
  const jump = { type: "jump", playheadX: 400, elapsedTime: 40_000 };
  during({ event }, () => leadsOn() && relocate({ x: 401, cause: "cue" }));
  hear({ ...jump, source: "cue", event });
  transport.playheadX = 407;
  const press = { ...passageNow(), cue: "400", isByHand: true, moment: performance.now(), device: "another" };
  hear({ ...jump, event: press });
  // Pressed by then, the same mark is meant once.
  jumpTo(400, "mark");
  expect(jumps).toEqual(["cue to 401", "room jump to 400"]);
  clock.mockReturnValue(5600);
  jumpTo(400, "mark");
  expect(jumps.at(-1)).toBe("mark to 400");
  stopListening();
});

test("what the room has played until a hand was given up is played here, too", async () => {
  const state = { isPlaying: true, playheadX: 700, elapsedTime: 70_000, project: "tide" };
  hear({ type: "sync", state: { ...state, scoreWidth: 1000, duration: 100_000 } });
  hear({ type: "jump", playheadX: 300, elapsedTime: 30_000, source: "touch-drag" });
  await vi.waitFor(() => expect(transport._isTeleporting).toBe(false), { timeout: 3000 });
  const jumps: string[] = [];
  const stopListening = onRelocate(({ cause }) => void jumps.push(cause));
  clock.mockReturnValue(5850);
  restartFrameTime();
  for (const frame of [0, 20, 40]) await runFrame(performance.now() + frame);
  expect([jumps, Math.round(transport.playheadX)]).toEqual([[], 309]);
  stopListening();
});

test("where a conductor's window takes the room, the score says how fast it goes on", () => {
  const half = { position: 500, multiplier: 0.5, rawId: "speed(0.5)", uid: null, loop: null, applied: 0 };
  setSpeedCueMap([half]);
  const speedAfter = (fields: object) => {
    transport.speedMultiplier = 3;
    hear({ type: "jump", ...fields });
    return transport.speedMultiplier;
  };
  expect(speedAfter({ playheadX: 700, elapsedTime: 70_000, source: "conductor" })).toBe(0.5);
  expect(speedAfter({ playheadX: 0, elapsedTime: 0, source: "conductor" })).toBe(1);
  // A page with the score has said so itself.
  expect(speedAfter({ playheadX: 700, elapsedTime: 70_000 })).toBe(3);
  setSpeedCueMap([]);
});
