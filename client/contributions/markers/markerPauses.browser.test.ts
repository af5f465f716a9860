import { beforeEach, expect, test, vi } from "vitest";
import { runFrame } from "../../core/frame.ts";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { geometry } from "../../state/geometry.ts";
import { project } from "../../state/project.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { ownTransport as transport } from "../../state/transport.ts";
import { movePlayhead, relocate } from "../../transport/jumps/relocate.ts";
import { annotations } from "../annotations.ts";
import { dropMarker } from "./markers.ts";
import "./markerPauses.ts";

const told = openLineForTests();
const pauses = () => told.filter(({ type }) => type === "cue_pause").length;

let visit = 0;

beforeEach(async () => {
  vi.stubGlobal("scrollTo", () => {});
  Object.assign(geometry, { scoreWidth: 1000, scrollReversed: false });
  project.currentProject = `hall ${++visit}`;
  await reachMoment("opening");
  transport.playheadX = 500;
  const marker = dropMarker()!;
  annotations.change(marker.id, { pause: { enabled: true, dur: 1, count: true } });
  await goTo(0);
  told.length = 0;
});

async function goTo(x: number): Promise<void> {
  relocate({ x, cause: "seek" });
  await runFrame(0);
}

/** Plays on to each place, a frame at each, as after a pause. */
async function play(...places: readonly number[]): Promise<void> {
  for (const x of places) {
    Object.assign(transport, { isPlaying: true, isMusicalPause: false });
    movePlayhead(x);
    await runFrame(0);
  }
  transport.isPlaying = false;
}

test.each<[string, () => Promise<void>, number]>([
  ["as the playhead passes it, once", () => play(498, 503, 510), 1],
  ["where the playhead stops right on it", () => play(498, 500, 502), 1],
  [
    "again after the playhead was back before it",
    () =>
      play(498, 503)
        .then(() => goTo(400))
        .then(() => play(503)),
    2,
  ],
  [
    "not after a jump over it",
    () =>
      play(498)
        .then(() => goTo(600))
        .then(() => play(610)),
    0,
  ],
  ["not for a playhead that the room has set back a little", () => play(498, 503, 497, 504), 1],
  [
    "not for what was passed while the score stood",
    async () => {
      await play(498);
      transport.playheadX = 503;
      await runFrame(0);
      await play(510);
    },
    0,
  ],
])("a marker pauses the room %s", async (_, perform, expected) => {
  await perform();
  expect(pauses()).toBe(expected);
});

test("a reversed score comes to a marker from the other side", async () => {
  geometry.scrollReversed = true;
  await goTo(1000);
  await play(502, 498);
  expect(pauses()).toBe(1);
});
