/*
 * Checks the transport with made-up clock readings, so no test waits for real time. A row of the
 * table builds its transport by steps at given instants, and the shared body reads it once, at
 * 2000 ms. The later tests follow the performing time and the end of a room by the same means.
 */
import { expect, test } from "vitest";
import {
  atRate,
  freshTransport,
  hasEnded,
  moveTo,
  playedFor,
  playFrom,
  restAt,
  standAt,
  type Transport,
  whereItStands,
  withSpan,
} from "./transport.ts";

/** 100 ms of score time for one unit. */
const score: Transport = { ...freshTransport, scoreWidth: 1000, duration: 100_000 };
/**
 * Here x 900 lies at score time 10000, so two seconds of play lead to x 880 and 12000 ms.
 */
const reversed: Transport = { ...score, reversed: true };
/**
 * The default time fits the unreversed score. Passing 0 beside another x imitates a rewind.
 */
const at = (playheadX: number, elapsedTime = playheadX * 100) => ({ playheadX, elapsedTime });

test.each<[string, Transport, number, number]>([
  ["plays on from the reported position", playFrom(score, at(100), 0), 100 + 20, 12_000],
  ["follows the drawing when a rewind calls its place time 0", playFrom(score, at(50, 0), 0), 70, 7000],
  ["counts score time alone while nobody knows the width", playFrom(freshTransport, at(8, 500), 0), 8, 2500],
  ["plays a reversed score toward 0", playFrom(reversed, at(900, 0), 0), 880, 12_000],
  ["stays at the end", playFrom(score, at(995), 0), 1000, 100_000],
  ["goes on from a jump", moveTo(playFrom(score, at(500), 0), at(10), 1000), 20, 2000],
  ["changes its rate where it stands", atRate(playFrom(score, at(100), 0), -2, 1000), 90, 9000],
  [
    "keeps its share of a score that got longer",
    withSpan(playFrom(score, at(98), 0), { ...reversed, reversed: false, scoreWidth: 2000 }, 2000),
    2 * 118,
    11_800,
  ],
  [
    "finds its place when the first page reports a width",
    withSpan(playFrom(freshTransport, at(8, 500), 0), { ...reversed, reversed: false }, 1000),
    25,
    2500,
  ],
  ["keeps the position of a stopped room", moveTo(score, at(300, 0), 1000), 300, 0],
  [
    "waits at the far end of a reversed score",
    withSpan(freshTransport, { ...reversed, reversed: true }, 0),
    1000,
    0,
  ],
  [
    "keeps its place when the score turns round",
    withSpan(moveTo(score, at(300), 0), { ...reversed, reversed: true }, 0),
    700,
    30_000,
  ],
])("the room %s", (_, transport, playheadX, elapsedTime) => {
  // What a row did at 1000 has only one second left to act: at rate -2, x 110 becomes 90.
  const seen = whereItStands(transport, 2000);
  expect(seen.playheadX).toBeCloseTo(playheadX);
  expect(seen.elapsedTime).toBeCloseTo(elapsedTime);
});

test("the room's performing time counts stops out but not rests, and begins anew at a rewind", () => {
  // Played from 0 to 1000 and again from 5000: at 6000 that makes 1000 + 1000.
  const resumed = playFrom(standAt(playFrom(score, at(0), 0), at(10), 1000), at(10), 5000);
  expect(playedFor(resumed, 6000)).toBe(2000);
  expect(playedFor(restAt(resumed, at(10), 6000), 7000)).toBe(3000);
  expect(playedFor(moveTo(resumed, at(500), 6000), 6500)).toBe(2500);
  // Time 0 marks the rewind, not x, so counting restarts at 6000.
  expect(playedFor(moveTo(resumed, at(50, 0), 6000), 6500)).toBe(500);
});

test("a room ends where it plays to", () => {
  // Ten units are left, which take 1000 ms.
  expect(hasEnded(playFrom(score, at(990), 0), 999)).toBe(false);
  expect(hasEnded(playFrom(score, at(990), 0), 1001)).toBe(true);
  expect(hasEnded(atRate(playFrom(score, at(10), 0), -1, 0), 1001)).toBe(true);
  expect(hasEnded(score, 0)).toBe(false);
});
