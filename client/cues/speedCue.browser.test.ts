/*
 * Plays small drawn scores through the page's own transport, frame by frame, and checks which
 * speed results. The setup installs markers and ramps from a drawing. Each test then moves the
 * playhead in one of two ways: playing across places, or jumping with a relocation followed by a
 * reading of the speed at the new place. Messages from the room are fed in as JSON text. All tests
 * share one transport, so those that depend on a starting speed set it or jump first.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../core/frame.ts";
import { handleSocketMessage } from "../core/room.ts";
import { openScore } from "../engine/scoreForTests.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { movePlayhead, relocate } from "../transport/jumps/relocate.ts";
import { togglePlay } from "../transport/playback.ts";
import { updateSpeedFromPosition } from "../transport/speed/speed.ts";
import { getSpeedForPosition, resetSpeedWatcher, setSpeedCueMap } from "../transport/speed/speedMarkers.ts";
import { extractSpeedCues } from "./speedCue.ts";

const at = (x: number, text: string, width = 4) =>
  `<rect data-velmora="${text}" x="${x}" y="0" width="${width}" height="10"/>`;

/** Plays to each place in turn, a frame each, and answers the speed there. */
async function speedsAt(...places: number[]): Promise<number[]> {
  // The product 3 * 0.3 is 0.8999999999999999 in floating point, so speeds are rounded to three
  // decimals before they are compared.
  const speeds: number[] = [];
  for (const x of places) {
    movePlayhead(x);
    await runFrame(performance.now());
    speeds.push(Math.round(transport.speedMultiplier * 1000) / 1000);
  }
  return speeds;
}

beforeEach(async () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  vi.spyOn(console, "groupCollapsed").mockImplementation(() => {});
  // A base other than 1 tells a cue's multiple from the resulting speed: speed(3) must give 0.9.
  transport.baseSpeedMultiplier = 0.3;
  const drawing = await openScore(
    [
      at(100, "speed(1)"),
      `<g transform="translate(200 0)">${at(100, "speed(value:3, uid:fast)")}</g>`,
      at(500, "speed(1, dur:edge, ease:out)", 100),
      at(800, "osc(addr:a) speed(2)"),
    ].join(""),
  );
  // Reading the cues also installs the ramps as a side effect; only the markers still have to be
  // handed over here.
  setSpeedCueMap(extractSpeedCues(drawing));
  resetSpeedWatcher();
});

test("speeds are multiples of the project's own, and a jump takes up that of its place", async () => {
  expect(await speedsAt(50, 102, 305)).toEqual([1, 0.3, 0.9]);
  // These are bare multiples, without the base. The 1 at 700 comes from the ramp at 500, which is
  // not among the markers.
  expect([0, 200, 400, 700, 900].map(getSpeedForPosition)).toEqual([1, 1, 3, 1, 2]);
  relocate({ x: 850, cause: "mark" });
  updateSpeedFromPosition();
  expect(transport.speedMultiplier).toBe(0.6);
});

test("a ramp follows the playhead over its element, and a jump out of it ends it", async () => {
  // Halfway, at 550, the eased share is 0.75, so 0.9 - 0.6 * 0.75 = 0.45. Back at 525 it is
  // 0.4375, which gives 0.6375: the place counts, not the time.
  const ramp = [499, 499, 499, 499, 500, 550, 525, 610];
  relocate({ x: 400, cause: "mark" });
  updateSpeedFromPosition();
  expect(await speedsAt(...ramp)).toEqual([0.9, 0.9, 0.9, 0.9, 0.9, 0.45, 0.638, 0.3]);

  relocate({ x: 400, cause: "mark" });
  updateSpeedFromPosition();
  await speedsAt(499, 499, 499, 499, 550);
  relocate({ x: 10, cause: "mark" });
  updateSpeedFromPosition();
  expect(await speedsAt(20)).toEqual([0.3]);
});

test("a ramp that others have met a frame earlier begins at the speed at which they began it", async () => {
  relocate({ x: 400, cause: "mark" });
  updateSpeedFromPosition();
  await speedsAt(499);
  // The message carries 0.88, already a little way down the ramp, yet 0.9 is expected at 500.
  const step = { type: "set_speed_multiplier", multiplier: 0.88, ramp: { start: 0.9, end: 0.3 } };
  handleSocketMessage(JSON.stringify(step));
  expect(await speedsAt(500, 550, 525, 610)).toEqual([0.9, 0.45, 0.638, 0.3]);
});

test("the room's word on a crossing that this page has made itself comes late, and changes nothing", async () => {
  const [first] = extractSpeedCues(document.querySelector("#score"));
  const hear = (pass: number) => {
    const cue = `0 ${first?.rawId}`;
    handleSocketMessage(JSON.stringify({ type: "set_speed_multiplier", multiplier: -1, cue, pass }));
    return transport.speedMultiplier;
  };
  transport.speedMultiplier = 2;
  relocate({ x: 0, cause: "rewind" });
  expect(await speedsAt(60, 102)).toEqual([2, 0.3]);
  // Pass 1 is the crossing just played, so -1 is ignored; pass 2 is a new one and takes effect.
  expect([hear(1), hear(2)]).toEqual([0.3, -1]);
});

test("where the score has turned round, Play goes on backwards, and a jump beyond that place leads forwards", async () => {
  setSpeedCueMap(extractSpeedCues(await openScore(at(300, "speed(2)") + at(500, "speed(-1)"))));
  relocate({ x: 0, cause: "rewind" });
  transport.speedMultiplier = 0.3;
  expect(await speedsAt(250, 350, 503)).toEqual([0.3, 0.6, -0.3]);
  togglePlay();
  togglePlay();
  togglePlay();
  expect(transport.speedMultiplier).toBe(-0.3);
  relocate({ x: 700, cause: "mark" });
  updateSpeedFromPosition();
  // The place 700 lies behind speed(-1), but the speed(2) at 300 decides: 2 * 0.3.
  expect(transport.speedMultiplier).toBe(0.6);
});
