/*
 * Checks the address and the arguments that `oscPacketOf` makes of each message, and the messages
 * for which it gives null.
 */
import { expect, test } from "vitest";
import { type OscMessage, oscPacketOf } from "./oscPacket.ts";

// An absent value holds its place only if a later one is present: the synth's missing `freq` is
// sent as 0 before `amp`, while a rotation with `deg` alone sends just `[90]`.
test.each<[OscMessage, string, unknown[]]>([
  [
    { type: "osc_value", addr: "/fx/pan", args: [0.5, "left", true, null, 2] },
    "/fx/pan",
    [0.5, "left", 1, 0, 2],
  ],
  [{ type: "osc_value", addr: "my pad [1]/x", args: [] }, "/velmora/my_pad__1_/x", []],
  [{ type: "osc_control", addr: "/lane", value: 0.2, t: 0.1 }, "/velmora/control/lane", [0.2, 0.1]],
  [{ type: "osc_rotate", uid: "r1", deg: 90, rad: 1.5, norm: 0.25 }, "/velmora/rotate/r1", [90, 1.5, 0.25]],
  [{ type: "osc_rotate", uid: "r1", addr: "/turn", deg: 90 }, "/turn", [90]],
  [{ type: "osc_scale", uid: "s", addr: "scale/s", sx: 2, sy: 3 }, "/velmora/scale/s", [2, 3]],
  [{ type: "osc_fade", uid: "f", value: 0.5 }, "/velmora/fade/f", [0.5]],
  [
    { type: "osc_synth", uid: "a", state: "start", wave: "sine", amp: 0.1, lifetime: 4 },
    "/velmora/synth/a",
    ["start", "sine", 0, 0.1, 4],
  ],
  [{ type: "osc_synth", state: "stop", rel: 0.3 }, "/velmora/synth", ["stop", 0.3]],
  [
    { type: "osc_audio_pool", uid: "p", addr: null, filename: "a.wav", amp: 1 },
    "/velmora/audio/pool",
    ["a.wav", 1],
  ],
  [
    { type: "velmora/metro", uid: "m", beat: 1, bpm: 60, client: "Ada" },
    "/velmora/metronome/m",
    [1, 60, "Ada"],
  ],
  [{ type: "toggle_claim", addr: "seat", uid: "t", state: "on" }, "/velmora/seat", ["t", "on"]],
])("%j", (message, address, args) => {
  expect(oscPacketOf(message)).toEqual({ address, args });
});

test("a message without an address, or of an old kind without arguments, has no packet", () => {
  // Unlike a rotation or a fade, a control does not fall back on its `uid` for an address.
  expect(oscPacketOf({ type: "osc_control", uid: "lane", value: 1 })).toBeNull();
  // The address alone is not enough for this kind: without an `args` array it counts as having
  // none.
  expect(oscPacketOf({ type: "osc_audio_play", addr: "/play" })).toBeNull();
});
