/*
 * Drives sendOSC on a fake clock and reads what would reach the room from `sent`, which a mocked
 * `send` fills. The module under test keeps its streams, mute flag and monitor between tests, and
 * `identity` is shared as well. Each test therefore takes a new uid, and those that mute or fill
 * the room put that state back before they end.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { RoomClient } from "../state/identity.ts";
import { identity } from "../state/identity.ts";
import { holdPreferences } from "../state/preferences.ts";
import { isHeardOutside, sendOSC, toggleMuted } from "./oscOutput.ts";

/**
 * `vi.mock` is moved above the imports, so the array its factory uses must be hoisted too.
 */
const sent = vi.hoisted(() => [] as unknown[]);
vi.mock("../core/room.ts", () => ({
  // Called while oscOutput.ts loads; doing nothing here keeps the first mute report out of `sent`.
  onConnect: () => {},
  onMessage: () => {},
  send: (type: string, fields: object) => sent.push({ type, ...fields }),
}));

/** Each test sends to an address of its own, since the time of the last send is kept. */
let uid = "fade0";
beforeEach(() => {
  uid = `fade${Number(uid.slice(4)) + 1}`;
  vi.useFakeTimers();
  sent.length = 0;
});
// Held values go out while the clock is still fake, so none waits into the next test.
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

const fade = (value: number) => ({ type: "osc_fade", uid, value }) as const;
const values = () => sent.map((message) => (message as { value?: unknown }).value);

// 1 leaves at once; 2, 3 and 4 share one wait, and 4 is what stands there when it ends at 16 ms.
// From then on every fourth value leaves.
test("a stream is thinned for each address, and its last value arrives", () => {
  for (let step = 1; step <= 20; step++) {
    sendOSC(fade(step));
    vi.advanceTimersByTime(4);
  }
  // 20 has left at 80 ms; after 16 more the address is free, so 30 need not wait.
  vi.advanceTimersByTime(16);
  expect(values()).toEqual([1, 4, 8, 12, 16, 20]);
  sendOSC({ type: "osc_fade", uid: "other", value: 7 });
  sendOSC(fade(30));
  expect(values().slice(-2)).toEqual([7, 30]);
});

test("events all go out at once, in their place among the stream", () => {
  sendOSC(fade(1));
  sendOSC(fade(2));
  // 2 is still held here; the event releases it first, so the order stays 1, 2, 3.
  sendOSC(fade(3), { immediate: true });
  sendOSC({ type: "osc_audio_pool", filename: "a.wav" });
  sendOSC({ type: "osc_audio_pool", filename: "b.wav" });
  sendOSC("/cueAudio/stop", { filename: "all", fadeOutMs: 500 });
  expect(values().slice(0, 3)).toEqual([1, 2, 3]);
  expect(sent.slice(3)).toMatchObject([
    { type: "osc_audio_pool", filename: "a.wav" },
    { type: "osc_audio_pool", filename: "b.wav" },
    { type: "osc_value", addr: "/cueAudio/stop", args: ["all", 500], timestamp: Date.now() },
  ]);
});

test("a message that cannot be sent stops no cue", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const addr = 5 as unknown as string;
  sendOSC({ type: "osc_value", addr, args: [1] });
  expect([sent, error.mock.calls.length]).toEqual([[], 1]);
  error.mockRestore();
});

test("muted, nothing is sent but the monitor still shows it; the room hears of each change", () => {
  const { velmoraOSCMonitor } = globalThis as unknown as { velmoraOSCMonitor: Map<string, unknown> };
  holdPreferences({ oscOutput: false });
  // Repeats the state already held, so only one `enabled: false` is expected.
  holdPreferences({ oscOutput: false });
  sendOSC(fade(0.5), { immediate: true });
  expect(velmoraOSCMonitor.get(`/velmora/fade/${uid}`)).toEqual({
    type: "osc_fade",
    args: [0.5],
    lastUpdated: Date.now(),
  });
  // Also unmutes for the tests after this one.
  toggleMuted();
  sendOSC(fade(0.6), { immediate: true });
  expect(sent).toMatchObject([
    { type: "osc_output_state", enabled: false },
    { type: "osc_output_state", enabled: true },
    fade(0.6),
  ]);
});

test("a page that is not the room's source keeps back its streams, unless nobody else has them", () => {
  const ada: RoomClient = { name: "Ada", color: "#f00", oscSource: true };
  const ben: RoomClient = { name: "Ben", color: "#0f0" };
  Object.assign(identity, { clients: [ada, ben], localClientName: "Ben", localClientColor: "#0f0" });
  sendOSC(fade(1));
  // Being immediate, it leaves while Ben is still in the room; as a stream it would wait behind 1.
  sendOSC({ ...fade(2), own: true }, { immediate: true });
  Object.assign(identity, { clients: [], localClientName: undefined, localClientColor: undefined });
  expect(values()).toEqual([2]);

  expect(isHeardOutside([ada, ben], "Ada", "#f00")).toBe(true);
  // Cleo is not in the list, so it is uncertain whether she is heard, and that counts as yes.
  expect(isHeardOutside([ada, ben], "Cleo", "#00f")).toBe(true);
  expect(isHeardOutside([ben], "Ben", "#0f0")).toBe(true);
});
