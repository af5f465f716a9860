/*
 * Drives publishing, restoring and speed measuring against the real signal bus on a fake clock, so
 * that limits of a few milliseconds can be met exactly. Publishers and bus values outlive a single
 * test, which is why each test uses uids of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { reachMoment } from "../state/projectLife.ts";
import { get, type SignalMeta, snapshot, subscribe } from "./paramBus.ts";
import { publishSignal, restoreSignal } from "./publishSignal.ts";
import { velocityChannels } from "./velocity.ts";

beforeEach(() => {
  vi.useFakeTimers();
  // A new publisher counts from 0, so on a clock below 16 ms its very first call would be dropped.
  vi.advanceTimersByTime(1000);
});
afterEach(() => vi.useRealTimers());

test("a publisher is heard once in 16 ms, each kind on its own", () => {
  publishSignal("o2p", "fx", { t: 0.1, "handle.x": 0.5 });
  vi.advanceTimersByTime(10);
  // Dropped whole, 10 ms after the accepted call; "scale" has its own publisher and gets through.
  publishSignal("o2p", "fx", { t: 0.2 });
  publishSignal("scale", "fx", { sx: 2 });
  expect(snapshot("fx.")).toEqual({ "fx.t": 0.1, "fx.handle.x": 0.5, "fx.sx": 2 });
  vi.advanceTimersByTime(10);
  // This is 20 ms after the accepted call: the dropped one has not moved the limit.
  publishSignal("o2p", "fx", { t: 0.3 });
  expect(get("fx.t")).toBe(0.3);
});

test("only finite numbers are written, with who wrote them", () => {
  const metas: SignalMeta[] = [];
  const end = subscribe("odd.*", (_value, _path, meta) => metas.push(meta));
  publishSignal(
    "o2p",
    "odd",
    { a: "text", b: Number.NaN, c: [1], d: undefined, t: 0.5 },
    { uid: "?", lane: 3 },
  );
  end();
  expect(snapshot("odd.")).toEqual({ "odd.t": 0.5 });
  const timestamp = performance.now();
  // The publisher's own fields win over the caller's, so "?" gives way to "odd", while the extra
  // lane stays.
  expect(metas).toEqual([{ sourceType: "o2p", uid: "odd", channel: "t", timestamp, lane: 3 }]);
});

test("what follows a source that is put back is put back with it", () => {
  const restored: unknown[] = [];
  const ends = [
    subscribe("knob.t", (t) => publishSignal("image", "picture", { t })),
    subscribe("picture.t", (t, _path, { isRestored }) => restored.push([t, isRestored])),
  ];
  restoreSignal("drag", "knob", { t: 0.7 });
  // The picture's restored write did count towards its 16 ms, so without this wait the next one
  // would be dropped.
  vi.advanceTimersByTime(20);
  publishSignal("drag", "knob", { t: 0.8 });
  for (const end of ends) end();
  expect(restored).toEqual([
    [0.7, true],
    [0.8, undefined],
  ]);
});

test("speed is the way travelled in the last 200 ms, and rests soon after the last call", () => {
  const holder = {};
  const move = (x: number) => velocityChannels("o2p", "mover", holder, x, 0, 500);
  let last = move(0);
  expect(last).toEqual({ vel: 0, vx: 0, vy: 0, tvel: 0 });
  for (let x = 20; x <= 100; x += 20) {
    vi.advanceTimersByTime(20);
    last = move(x);
  }
  // 100 units in 100 ms make 1000 a second, and 1000 / 500 gives a tvel of 2.
  expect(last).toEqual({ vel: 1000, vx: 1000, vy: 0, tvel: 2 });

  // There and back within the window: much way, little displacement.
  for (let x = 80; x >= 0; x -= 20) {
    vi.advanceTimersByTime(20);
    last = move(x);
  }
  // The window holds 200 units of way in 200 ms, but start and end coincide, so vx is 0.
  expect(last).toEqual({ vel: 1000, vx: 0, vy: 0, tvel: 2 });

  publishSignal("o2p", "mover", last);
  vi.advanceTimersByTime(119);
  expect(get("mover.vel")).toBe(1000);
  vi.advanceTimersByTime(1);
  expect(snapshot("mover.")).toEqual({ "mover.vel": 0, "mover.vx": 0, "mover.vy": 0, "mover.tvel": 0 });
  // On a device that lags, the last place comes late.
  publishSignal("o2p", "mover", { t: 1 });
  // Accepted in the same millisecond as the zeros, since those do not count towards the limit.
  expect(get("mover.t")).toBe(1);
  expect(move(900)).toEqual({ vel: 0, vx: 0, vy: 0, tvel: 0 });

  // In the next piece, nothing of that name has moved yet.
  void reachMoment("another");
  // Longer than the 120 ms after which the last move would otherwise write its zeros.
  vi.advanceTimersByTime(200);
  expect(snapshot("mover.")).toEqual({});
});
