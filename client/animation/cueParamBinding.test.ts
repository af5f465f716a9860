/*
 * The tests bind a speed or a field to a signal, set that signal on the parameter bus and read
 * what has become of the plain object that was bound. The last one checks how a fader learns its
 * starting position from a default. Bus, bindings and defaults outlast a single test, so each test
 * works under a name of its own.
 */
import { beforeEach, expect, test } from "vitest";
import { registerFaderDefault, registerFaderUpdateCallback } from "../control/faderDefaults.ts";
import { ownedBindingCount } from "../control/paramBinding.ts";
import { set } from "../control/paramBus.ts";
import type { LinkValue, SignalRef } from "../parser/ast.ts";
import { type SpeedOptions, setupParamBinding, setupSpeedBinding } from "./cueParamBinding.ts";

let uid = "";
beforeEach(() => {
  uid = `anim${crypto.randomUUID().slice(0, 8)}`;
});

const follow = (mapping: Partial<SignalRef> = {}): SignalRef => ({
  type: "signalRef",
  source: uid,
  channel: "t",
  ...mapping,
});
const half: (ref: SignalRef) => LinkValue = (ref) => ({ type: "combine", op: "mul", terms: [ref, 0.5] });
const rotate: SpeedOptions = { kind: "rotate", baseDur: 8, minDur: 0.5, maxDur: 120 };

// The numbers are the speed before any signal, then at 0, 0.5 and 1. From 8 s down to 2 s the
// speeds are 8/8 = 1 and 8/2 = 4, so the middle is 2.5 and not 8/5. A duration of 0.1 s is held at
// 0.5 s, which gives 16. The references are made by functions because `uid` is set only after this
// table has been read.
test.each<[string, () => LinkValue, Partial<SpeedOptions>, number[]]>([
  ["from 8 s down to 2 s", () => follow({ range: [8, 2] }), {}, [1, 1, 2.5, 4]],
  ["beyond the shortest duration", () => follow({ range: [8, 0.1] }), {}, [1, 1, 8.5, 16]],
  ["both ways", () => follow({ range: [8, 2] }), { bipolar: true }, [0, -4, 0, 4]],
  ["without a range", () => follow(), {}, [1, 1, 8.5, 16]],
  ["without a range, limited", () => follow(), { maxSpeed: 5 }, [1, 1, 3, 5]],
  ["from a start of its own", () => follow({ range: [8, 2], default: 4 }), {}, [2, 1, 2.5, 4]],
  ["as half of a duration", () => half(follow({ range: [8, 4] })), {}, [1, 2, 8 / 3, 4]],
  ["from no duration at all", () => follow({ range: [0, 4] }), { baseDur: 0 }, [1, 1, 0.5625, 0.125]],
])("a bound duration drives the speed: %s", (_name, dur, options, expected) => {
  const animation: { uid: string; speedMultiplier?: number } = { uid };
  const binding = setupSpeedBinding(animation, dur(), { ...rotate, ...options });
  const seen = [animation.speedMultiplier];
  for (const t of [0, 0.5, 1]) {
    set(`${uid}.t`, t);
    seen.push(animation.speedMultiplier);
  }
  binding.unbind();
  // Nothing follows the signal any more, so the last speed is expected a second time.
  set(`${uid}.t`, 0.2);
  seen.push(animation.speedMultiplier);
  expect(seen.map((speed) => Math.round((speed ?? Number.NaN) * 1e4) / 1e4)).toEqual(
    [...expected, expected[3]!].map((speed) => Math.round(speed * 1e4) / 1e4),
  );
});

test("a plain duration ends the binding before it", () => {
  const animation = { uid, speedMultiplier: 0 };
  const before = ownedBindingCount();
  setupSpeedBinding(animation, follow({ range: [8, 2] }), rotate);
  setupSpeedBinding(animation, 8, rotate);
  set(`${uid}.t`, 1);
  // Still bound, the speed would be 4 at this signal. The plain duration has the same owner, which
  // is how the earlier binding is found and released.
  expect([animation.speedMultiplier, ownedBindingCount()]).toEqual([1, before]);
});

test("a field of the configuration follows its parameter", () => {
  const spin = { uid, kind: "o2p", rotspeed: 5 };
  setupParamBinding(spin, "rotspeed", follow(), { min: 0, max: 30, default: spin.rotspeed });
  // No signal has come yet, so the default holds. At 0.5 the range from 0 to 30 gives 15.
  expect(spin.rotspeed).toBe(5);
  set(`${uid}.t`, 0.5);
  expect(spin.rotspeed).toBe(15);
});

test("a fader learns where a cue lets it begin, whichever comes first", () => {
  const positions: number[] = [];
  registerFaderDefault(uid, "p", 0, 10, 5);
  registerFaderDefault(uid, "t", 0.5, 2.5, 1);
  registerFaderUpdateCallback(uid, (t) => positions.push(t));
  registerFaderDefault(uid, "t", 3, 1, 9);
  // The callback comes after the first default for `t` and still hears of it: (1 - 0.5) / (2.5 -
  // 0.5) = 0.25. In the falling range from 3 to 1, 9 lies before the beginning and is held at 0.
  // The default for `p` moves nothing here.
  expect(positions).toEqual([0.25, 0]);
});
