/*
 * Runs single frames by hand and reads what the playhead has put on the bus, before and after the
 * score has a width.
 */
import { expect, test } from "vitest";
import { runFrame } from "../core/frame.ts";
import { geometry } from "../state/geometry.ts";
import { transport } from "../state/transport.ts";
import { snapshot } from "./paramBus.ts";
import "./transportSignal.ts";

test("every frame says where the playhead is, once the score has a width", async () => {
  // These become 420 / 1000 = 0.42 and 2.5 seconds; a speed of 0 is published as 1.
  Object.assign(transport, { playheadX: 420, elapsedTime: 2500, speedMultiplier: 0 });
  await runFrame(0);
  expect(snapshot("transport.")).toEqual({});
  geometry.scoreWidth = 1000;
  await runFrame(16);
  expect(snapshot("transport.")).toEqual({
    "transport.t": 0.42,
    "transport.elapsed": 2.5,
    "transport.speed": 1,
  });
});
