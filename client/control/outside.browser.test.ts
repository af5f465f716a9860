/*
 * Feeds control messages in through handleOSCIn and handleSocketMessage, then checks which paths
 * the parameter bus holds and what its followers hear. The bus is shared by the whole run and
 * keeps its values between tests, so the tests use uids and addresses of their own. Time is faked
 * throughout, which makes delayed writes and timestamps exact.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handleSocketMessage } from "../core/room.ts";
import { holdPreferences } from "../state/preferences.ts";
import { reachMoment } from "../state/projectLife.ts";
import { handleOSCIn } from "./controlRouter.ts";
import { followNumber, get, type SignalMeta, set, snapshot, subscribe } from "./paramBus.ts";
import { createRotateTarget, register } from "./velmoraTargets.ts";

beforeEach(() => void vi.useFakeTimers());
// Preferences outlive a test, so they are handed back empty; the 80 ms latency set further down
// must not delay another test's writes.
afterEach(() => {
  holdPreferences({});
  vi.useRealTimers();
});

test.each<[string, string, unknown[], Record<string, unknown>]>([
  ["a cue's parameter", "/velmora/set", ["a1", "amp", 0.6, 9], { "cue:a1.amp": 0.6 }],
  ["the same by address", "/velmora/a2/amp", [0.5], { "cue:a2.amp": 0.5 }],
  ["a signal, also by its address", "/a3/1", [1.5], { "a3.1": 1.5, "osc:a3/1": 1.5 }],
  ["a signal with many values", "//a4//t/", [1, 2], { "a4.t": 1, "osc:/a4//t/": [1, 2], "osc:/a4//t//2": 2 }],
  ["one raw value", "/a5/b/c", [0.2], { "osc:a5/b/c": 0.2 }],
  ["a raw list", "/a6/b/c", [0.2, 0.4], { "osc:a6/b/c": [0.2, 0.4], "osc:a6/b/c/2": 0.4 }],
  ["no value", "/velmora/a7/amp", [], { "osc:velmora/a7/amp": [] }],
])("%s", (_name, address, args, expected) => {
  // A row with more than two arguments carries its uid in the first one ("a1"), the others in the
  // address. Without a match the uid would be empty and let every path through the filter.
  const uid = /a\d/.exec(args.length > 2 ? String(args[0]) : address)?.[0] ?? "";
  handleOSCIn(address, args);
  const written = Object.entries(snapshot()).filter(([path]) => path.includes(uid));
  expect(Object.fromEntries(written)).toEqual(expected);
});

test("a field's first number counts, a switch is 1 or 0, and a bang rises once; what was said before is no event", () => {
  const heard: unknown[] = [];
  // A restored value is wrapped in a list, so 0.7 put back shows up as [0.7] and can't pass for a
  // live one.
  const end = followNumber("osc:pad/x/y", (value, meta) => heard.push(meta["isRestored"] ? [value] : value));
  for (const args of [[0.3, 0.4], [true], []]) handleOSCIn("/pad/x/y", args);
  handleSocketMessage('{"type":"osc_values","heard":[{"address":"/pad/x/y","args":[0.7]}]}');
  end();
  // [0.3, 0.4] gives 0.3 and true gives 1. The empty message gives 1 and then 0, the number that
  // followNumber reads from an empty list.
  expect(heard).toEqual([0.3, 1, 1, 0, [0.7]]);

  const pressed: number[] = [];
  const endNamed = followNumber("pedal.press", (value) => pressed.push(value));
  handleOSCIn("/pedal/press", []);
  endNamed();
  expect(pressed).toEqual([1, 0]);
});

test("the next piece finds the knobs of outside software where they stand, and no signal of the last one", () => {
  handleSocketMessage('{"type":"osc_in","address":"/desk/1","args":[0.4]}');
  set("boat.t", 1);
  const events: unknown[] = [];
  const end = followNumber("desk.1", (value, { isRestored }) => events.push([value, isRestored]));
  // The answer is not awaited: the knob has to be back when the call returns, since the follower
  // ends on the next line.
  void reachMoment("another");
  end();
  expect([get("boat.t"), get("osc:desk/1"), events]).toEqual([undefined, 0.4, [[0.4, true]]]);
});

test("values for the bus wait for the audio engine, those for a cue do not", () => {
  holdPreferences({ audioLatencyMs: 80 });
  handleOSCIn("/late/t", [1]);
  handleOSCIn("/velmora/late/amp", [1]);
  // One millisecond short of the 80, to pin the moment of the write from both sides.
  vi.advanceTimersByTime(79);
  expect([get("late.t"), get("cue:late.amp")]).toEqual([undefined, 1]);
  vi.advanceTimersByTime(1);
  expect(get("late.t")).toBe(1);
});

test("a running rotation takes its speed from the room, the bus hears of it too", () => {
  const spin = { mode: "continuous", dur: 2, speedMultiplier: 1 };
  const sequence = { mode: "sequence", dur: 2, speedMultiplier: 1 };
  register("7", createRotateTarget(spin));
  register("steps", createRotateTarget(sequence));
  const metas: SignalMeta[] = [];
  const end = subscribe("cue:7.*", (_value, _path, meta) => metas.push(meta));
  handleSocketMessage('{"type":"control_set","uid":7,"param":"rotspeed","value":-90}');
  handleSocketMessage('{"type":"osc_in","address":"/velmora/steps/rotspeed","args":[0]}');
  end();
  // -90 with a dur of 2 gives -90 × 2 / 360 = -0.5.
  expect(spin.speedMultiplier).toBe(-0.5);
  expect(sequence.speedMultiplier).toBeGreaterThan(0);
  // Date.now() can be compared exactly because the faked clock stands still.
  expect(metas).toEqual([{ source: "osc-in", routed: true, timestamp: Date.now() }]);

  handleSocketMessage('{"type":"control_set","uid":7,"param":"rotspeed","value":null}');
  handleOSCIn("/velmora/7/rotspeed", [""]);
  expect(spin.speedMultiplier).toBe(-0.5);
  // A turn has to count again after it.
  handleOSCIn("/velmora/7/rotspeed", [1e38]);
  expect(spin.speedMultiplier).toBeLessThan(1000);
});

test("every OSC message is announced as it came", () => {
  const heard: unknown[] = [];
  const listen = (event: Event) => heard.push((event as CustomEvent).detail);
  addEventListener("velmora:osc-in", listen);
  handleSocketMessage('{"type":"osc_in","address":"/pedal/2"}');
  removeEventListener("velmora:osc-in", listen);
  expect(heard).toEqual([{ address: "/pedal/2", args: undefined }]);
});
