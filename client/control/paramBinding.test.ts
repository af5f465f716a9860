/*
 * Binds plain values, signals, OSC addresses and combinations to a parameter, writes raw values to
 * the real bus, and compares the start value and the updates that come back. Most cases run
 * through bindAndWrite, which binds, writes, unbinds and then writes once more. That last write
 * proves that the binding has ended, and it also stays on the bus, where later bindings in the
 * same test start from it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Combination, LinkValue, OscRef, SignalRef } from "../parser/ast.ts";
import { type BindingOptions, bindParam, ownedBindingCount, releaseAllBindings } from "./paramBinding.ts";
import { hasSubscribers, set } from "./paramBus.ts";
import { forgetSource, publishSignal } from "./publishSignal.ts";

/** Each test follows a source of its own, since the bus remembers. */
let uid = "";
beforeEach(() => {
  uid = `src${crypto.randomUUID().slice(0, 8)}`;
});
afterEach(() => vi.restoreAllMocks());

const follow = (channel: string, mapping: Partial<SignalRef> = {}): SignalRef => ({
  type: "signalRef",
  source: uid,
  channel,
  ...mapping,
});
const osc = (address: string, mapping: Partial<OscRef> = {}): OscRef => ({
  type: "oscRef",
  address,
  ...mapping,
});

/** Binds, writes the given raw values to channel t, and ends; answers the start value and every update. */
function bindAndWrite(value: LinkValue, options: BindingOptions, raw: readonly unknown[], path = `${uid}.t`) {
  // Also collects the call that bindParam makes at once when the source has spoken already, so
  // updates may begin with the start value.
  const updates: number[] = [];
  const binding = bindParam(value, (mapped) => updates.push(mapped), options);
  for (const sent of raw) set(path, sent);
  binding.unbind();
  set(path, 0.123);
  return { start: binding.value, updates };
}

test.each([
  ["a number as it is", 0.5, {}, 0.5],
  ["a text's leading number", " 12abc", {}, 12],
  ["the lowest value for letters", "abc", { min: 2 }, 2],
  ["the default for letters", "abc", { min: 2, default: 7 }, 7],
  ["the default for a list", [3], { default: 7 }, 7],
])("a plain value is %s", (_name, value, options, expected) => {
  expect(bindParam(value, () => {}, options)).toMatchObject({ value: expected, isBinding: false });
});

// The columns are the reference's mapping, the parameter's options, the raw value and the result.
// For the window from 0.3 to 0.35, 0.325 lies halfway, so the result is 90 + 0.5 × 1910 = 1045.
test.each<[string, Partial<SignalRef>, BindingOptions, number, number]>([
  ["its own range", { range: [90, 2000] }, { min: 0, max: 1 }, 0.5, 1045],
  ["a range that runs down", { range: [120, 1] }, {}, 1, 1],
  ["the parameter's range", {}, { min: 10, max: 20 }, 0.5, 15],
  ["no range at all", {}, {}, 3.7, 3.7],
  ["a parameter from 0 to 1", {}, { min: 0, max: 1 }, 3.7, 1],
  ["a curve of its own", { curve: "log" }, {}, 0.5, Math.log10(5.5)],
  ["the parameter's curve", {}, { curve: "exp2" }, 0.5, 0.25],
  ["a window, inside", { inRange: [0.3, 0.35], range: [90, 2000] }, {}, 0.325, 1045],
  ["a window, below", { inRange: [0.3, 0.35], range: [90, 2000] }, {}, 0.2, 90],
  ["a window, above", { inRange: [0.3, 0.35], range: [90, 2000] }, {}, 0.9, 2000],
  ["a window without width", { inRange: [0.3, 0.3], range: [90, 2000] }, {}, 0.9, 90],
])("a signal maps through %s", (_name, mapping, options, raw, expected) => {
  set(`${uid}.t`, raw);
  const { start, updates } = bindAndWrite(follow("t", mapping), options, [raw, Number.NaN, "text", null]);
  expect(start).toBeCloseTo(expected);
  // One call comes from binding and one from writing the same raw value again, as the bus also
  // reports unchanged writes. NaN, the text and null bring none.
  expect(updates).toEqual([start, start]);
});

test("a silent signal starts from the default, else from its low end", () => {
  expect(bindAndWrite(follow("t", { range: [3, 9] }), { default: 5 }, [1])).toEqual({
    start: 5,
    updates: [9],
  });
  // A new path is needed, because the first one now holds 0.123 and is no longer silent.
  uid += "b";
  expect(bindAndWrite(follow("t", { range: [3, 9] }), {}, [1])).toEqual({ start: 3, updates: [9] });
});

test("what follows a source that is taken back is as if it had never spoken", () => {
  const heard: number[] = [];
  const hear = (value: number) => heard.push(value);
  const breath = follow("opacity", { range: [20, 40] });
  bindParam(breath, hear);
  bindParam({ type: "combine", op: "mul", terms: [breath, 2] }, hear, { min: 0, max: 100 });
  publishSignal("fade", uid, { opacity: 0.5 });
  forgetSource("fade", uid);
  // 0.5 maps to 30, and the combination doubles that to 60. Once the source is forgotten, the
  // signal falls back to its low end 20, while the combination leaves the silent term out and
  // keeps the 2.
  expect(heard).toEqual([30, 60, 20, 2]);
});

test("smoothing keeps a share of the value before", () => {
  set(`${uid}.t`, 0);
  // The first 0 is the value found on binding; then 0 × 0.5 + 1 × 0.5 = 0.5, and 0.5 × 0.5 + 1 ×
  // 0.5 = 0.75.
  expect(bindAndWrite(follow("t"), { smoothing: 0.5 }, [1, 1]).updates).toEqual([0, 0.5, 0.75]);
});

test("an OSC address is followed with its own range alone, from where its knob stands", () => {
  const address = `/${uid}/1`;
  const path = `osc:${uid}/1`;
  const ranged = osc(address, { range: [90, 2000], default: 300 });
  // The reference's default 300 wins over the parameter's 5, and of the list [1, 2] the first
  // number counts.
  expect(bindAndWrite(ranged, { default: 5 }, [0.5, [1, 2]], path)).toEqual({
    start: 300,
    updates: [1045, 2000],
  });
  // The start is the 0.123 left by the call before. Without a range of its own the address passes
  // 64 on as it is, although the parameter ends at 20.
  expect(bindAndWrite(osc(address), { min: 10, max: 20 }, [64], path)).toEqual({
    start: 0.123,
    updates: [0.123, 64],
  });
});

test("a combination folds its terms, the silent ones left out, and keeps to the parameter's range", () => {
  const doubled = (op: "mul" | "add"): Combination => ({
    type: "combine",
    op,
    terms: [follow("t", { range: [0, 2] }), 0.5],
  });
  expect(bindAndWrite(doubled("mul"), {}, [1, 0.25])).toEqual({ start: 0.5, updates: [1, 0.25] });
  uid += "b";
  const nested: Combination = { type: "combine", op: "add", terms: [doubled("mul"), osc(`/${uid}/x`), 3] };
  // While all its signals are silent the inner product adds nothing, not even its 0.5, so the
  // start is 3. Writing 1 makes it 2 × 0.5 = 1, and the sum 4.
  expect(bindAndWrite(nested, { max: 10 }, [1, "text"])).toEqual({ start: 3, updates: [4] });
  set(`osc:${uid}/x`, 0.25);
  const { start, updates } = bindAndWrite(nested, { max: 10 }, []);
  expect(start).toBeCloseTo(3 + 0.123 + 0.25);
  // Two signals have spoken by now, yet binding makes one call for the whole combination.
  expect(updates).toEqual([start]);
});

test("a combination reads one signal named twice as one", () => {
  const squared: Combination = { type: "combine", op: "mul", terms: [follow("t"), follow("t")] };
  expect(bindAndWrite(squared, {}, [0.5, 1]).updates).toEqual([0.25, 1]);
});

test("an owner has one binding, however often it binds", () => {
  const before = ownedBindingCount();
  const heard: number[] = [];
  const owner = `synth:${uid}:freq`;
  const [first, , last] = [1, 2, 3].map((scan) => bindParam(follow("t"), () => heard.push(scan), { owner }));
  expect(ownedBindingCount()).toBe(before + 1);
  // This binding was replaced two scans ago. Ending it again must not take the key away from the
  // newest one.
  first?.unbind();
  set(`${uid}.t`, 1);
  expect(heard).toEqual([3]);
  expect(ownedBindingCount()).toBe(before + 1);
  last?.unbind();
  expect(ownedBindingCount()).toBe(before);

  bindParam(follow("t"), () => {}, { owner });
  // A plain value registers nothing itself, but still ends the connection that its owner had.
  bindParam(0.5, () => {}, { owner });
  expect(hasSubscribers(`${uid}.`)).toBe(false);
  bindParam(follow("t"), () => {}, { owner });
  expect(releaseAllBindings()).toBe(before + 1);
  expect(hasSubscribers(`${uid}.`)).toBe(false);
});

test("a failing update is logged and the binding lives on", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  let calls = 0;
  set(`${uid}.t`, 0.5);
  const binding = bindParam(follow("t"), () => {
    calls++;
    throw new Error("voice gone");
  });
  set(`${uid}.t`, 0.6);
  set(`${uid}.t`, 0.7);
  binding.unbind();
  expect(calls).toBe(3);
  expect(error.mock.calls.map(([text]) => text)).toEqual([
    "[bindParam] Initial update handler error:",
    "[bindParam] Update handler error:",
    "[bindParam] Update handler error:",
  ]);
});
