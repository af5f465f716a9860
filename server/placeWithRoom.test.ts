/*
 * Follows saves of one score through the queue that holds placings back until the room's drawing
 * has caught up. The room is a stub: `counted` is the drawing it shows, and `moved` records the x
 * of what was placed.
 */
import { mkdtemp, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { DrawnPlaces } from "../common/drawing/movedAlike.ts";
import { placeWithRoom } from "./placeWithRoom.ts";
import type { Room } from "./room/room.ts";

test("notes go with their music as the room begins to count by each save, however many have come by then", async () => {
  const folder = await mkdtemp(join(tmpdir(), "velmora-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const score = join(folder, "score.svg");
  let counted: ReturnType<Room["drawingOf"]> = null;
  const moved: number[] = [];
  const added = placeWithRoom(
    { resolveProjectFile: async (_, file = "") => join(folder, file) },
    {
      drawingOf: () => counted,
      placedOn: async () => [null],
      place: async (_, [placing]) => void moved.push(placing!.move!.world.x),
    },
  );
  const drawn = (x: number): DrawnPlaces => ({
    page: { x: 0, y: 0, width: 900, height: 100, unit: 1 },
    shapes: [{ name: "bar", before: 0, after: 0, x, y: 0 }],
  });
  const save = async (second: number, x: number) => {
    await writeFile(score, "<svg/>");
    // The fraction is cut off: a file time of 2.4 s counts as 2000 ms, which a drawing of second 2
    // satisfies.
    await utimes(score, second, second + 0.4);
    const move = { drawn: { x: 0, y: 0 }, world: { x, y: 0 } };
    await added.place("Tide", [{ placedOn: drawn(x), move }]);
  };
  const show = (second: number) => {
    counted = { file: "score.svg", saved: second * 1000, start: 0, length: 900, breadth: 100 };
  };
  // The server has just begun, and its pages are on their way back.
  await save(1, 10);
  expect(moved).toEqual([]);
  const now = performance.now();
  // Ends the ten seconds' grace for a room without a drawing. The clock then stands still, so
  // later steps never grow too old and depend on `counted` alone.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now + 10_000);
  onTestFinished(() => clock.mockRestore());
  await vi.waitFor(() => expect(moved).toEqual([10]));

  show(1);
  await save(2, 20);
  await save(4, 30);
  expect(moved).toEqual([10]);
  // The next step goes on from here.
  expect(await added.placedOn("Tide")).toEqual([drawn(30)]);
  // 3000 reaches the save of 2000 but not that of 4000, so only 20 is placed.
  show(3);
  await vi.waitFor(() => expect(moved).toEqual([10, 20]));

  // A list that comes from elsewhere now is placed anew.
  added.callOff("Tide");
  expect(await added.placedOn("Tide")).toEqual([null]);
  show(4);
  // Three looks of 50 ms: the waiting step now counts as shown, but finds its list called off and
  // places nothing.
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(moved).toEqual([10, 20]);
});
