/*
 * Runs frames by hand and reads what the playhead's watcher puts on the bus. The tests share
 * module state, so their order matters: the second needs the width of 1000 that the first sets.
 */
import { expect, test, vi } from "vitest";
import { type SignalMeta, snapshot, subscribe } from "../control/paramBus.ts";
import { runFrame } from "../core/frame.ts";
import { geometry } from "../state/geometry.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { relocate } from "./jumps/relocate.ts";
import "./transportSignal.ts";

test("every frame says where the playhead is, once the score has a width", async () => {
  Object.assign(transport, { playheadX: 420, duration: 10_000, speedMultiplier: 0 });
  await runFrame(0);
  expect(snapshot("transport.")).toEqual({});
  // Now 420 / 1000 gives 0.42, and that share of 10,000 ms gives 4.2 s. The speed of 0 is told as
  // 1.
  geometry.scoreWidth = 1000;
  await runFrame(16);
  expect(snapshot("transport.")).toEqual({
    "transport.t": 0.42,
    "transport.elapsed": 4.2,
    "transport.speed": 1,
  });
});

test("a page that joins the room in the middle of a score says that it was put there", async () => {
  const told: unknown[] = [];
  const end = subscribe("transport.t", (value, _path, { isRestored }: SignalMeta) =>
    told.push([value, !!isRestored]),
  );
  // The room clock marks the next value as restored. One frame uses that up, so the later jump to
  // 100 is told as movement.
  relocate({ x: 700, cause: "room clock" });
  await runFrame(100);
  relocate({ x: 100, cause: "mark" });
  await vi.waitFor(async () => {
    await runFrame(200);
    expect(told).toContainEqual([0.1, false]);
  });
  end();
  expect(told[0]).toEqual([0.7, true]);
});
