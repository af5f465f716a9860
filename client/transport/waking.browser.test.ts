/*
 * Plays the score through hand-timed frames with a gap of ten seconds between two of them, and
 * reads the elapsed time after each.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { restartFrameTime, runFrame } from "../core/frame.ts";
import { geometry } from "../state/geometry.ts";
import { ownTransport as transport } from "../state/transport.ts";
import "./advance.ts";

// The score is held after a standstill only while isConnected answers true; the rest of the room
// module stays real.
vi.mock("../core/room.ts", async (original) => ({ ...(await original<object>()), isConnected: () => true }));

beforeEach(() => {
  Object.assign(geometry, { scoreWidth: 1000, scrollReversed: false });
  Object.assign(transport, { duration: 100_000, playheadX: 0, isPlaying: true, speedMultiplier: 1 });
});

test("a device whose line has died in its sleep waits for the room a moment, and then plays where the room must be", async () => {
  const start = performance.now();
  restartFrameTime();
  const timeAfter = async (ms: number) => {
    await runFrame(start + ms);
    return Math.round(transport.elapsedTime);
  };
  await timeAfter(0);
  // The gap exceeds 1250 ms, so the wait starts here. At 11,000 it has lasted 1000 ms and still
  // holds; at 12,100 it is past its 2000 ms, and the missed time is made up.
  expect(await timeAfter(10_000)).toBe(10_000);
  expect(await timeAfter(11_000)).toBe(10_000);
  expect(await timeAfter(12_100)).toBe(12_100);
  expect(await timeAfter(12_200)).toBe(12_200);
});

test("a device that woke in a room that stood still begins where it stands", async () => {
  // Keeps these frames later than those of the test before.
  const start = performance.now() + 100_000;
  restartFrameTime();
  const timeAfter = async (ms: number) => {
    await runFrame(start + ms);
    return Math.round(transport.elapsedTime);
  };
  await timeAfter(0);
  await timeAfter(10_000);
  await timeAfter(10_500);
  transport.isPlaying = false;
  expect(await timeAfter(60_000)).toBe(10_000);
  transport.isPlaying = true;
  // Only the 100 ms since the last frame count.
  expect(await timeAfter(60_100)).toBe(10_100);
});
