import { expect, test } from "vitest";
import { makeServerClock } from "./makeServerClock.ts";

/** Answers to pings, each with the offset and the round trip that it gives. */
function clockAfter(...samples: readonly (readonly [offset: number, rtt: number])[]) {
  const clock = makeServerClock(() => 0);
  for (const [offset, rtt] of samples) clock.recordSample(0, rtt, offset + rtt / 2);
  return clock;
}

const ten = Array.from({ length: 10 }, () => [40, 8] as const);

test.each([
  ["the median of the three shortest trips", 7, clockAfter([12, 4], [3, 2], [7, 9], [100, 20])],
  [
    "one quick answer among those that a busy page has read late",
    7,
    clockAfter([-90, 180], [7, 4], [-40, 90]),
  ],
  ["the larger of two", 5, clockAfter([3, 1], [5, 2])],
  ["the last ten answers alone", 40, clockAfter([3, 1], ...ten)],
  ["what is heard after the page's clock has stood still", 5040, clockAfter(...ten, [5040, 30])],
])("the server's clock is told by %s", (_, offset, clock) => {
  expect(clock.serverNow()).toBe(offset);
});

test("score time and the page's clock answer for each other, but only in a room that plays forwards", () => {
  const clock = clockAfter([100, 0]);
  const playing = { startTimestamp: 1100, speedMultiplier: 2, isPlaying: true };
  clock.updateTransport(playing);
  expect([clock.scoreTimeToLocalWall(1000), clock.transportScoreMs(1500)]).toEqual([1500, 1000]);
  for (const change of [{ isPlaying: false }, { speedMultiplier: -1 }, { startTimestamp: null }]) {
    clock.updateTransport({ ...playing, ...change });
    expect([clock.scoreTimeToLocalWall(1000), clock.transportScoreMs(1500)]).toEqual([null, null]);
  }
});

test("on a new line the clock goes on as it was, until another server's takes its place", () => {
  const clock = clockAfter([5000, 2]);
  const moves: number[] = [];
  clock.onMoved((ms) => moves.push(ms));
  clock.restart();
  clock.hearWord(60_010);
  expect([clock.serverNow(), clock.roughlyNow(), clock.lastOffset()]).toEqual([null, 60_010, 5000]);
  clock.recordSample(0, 2, 60_001);
  clock.recordSample(0, 2, 60_011);
  expect([clock.serverNow(), clock.roughlyNow(), clock.lastOffset()]).toEqual([60_010, 60_010, 60_010]);
  expect(moves).toEqual([55_000]);
});

test("the server's own word shows at once that this page's clock has stood still", () => {
  const clock = clockAfter([5000, 2]);
  clock.hearWord(4990);
  expect(clock.roughlyNow()).toBe(5000);
  clock.hearWord(35_000);
  expect(clock.roughlyNow()).toBe(35_000);
});
