import { tmpdir } from "node:os";
import { expect, test, vi } from "vitest";
import { placeWithRoom } from "./placeWithRoom.ts";
import { makeProjectPaths } from "./projects/projectPaths.ts";
import type { Room } from "./room/room.ts";

test("notes go with their music as the room begins to count by it, and once for all saves until then", async () => {
  const drawing = (start: number) => ({ file: "score.svg", start, length: 900, breadth: 100 });
  let counted: ReturnType<Room["drawingOf"]> = null;
  const moved: number[] = [];
  const place = placeWithRoom(makeProjectPaths({ userDir: tmpdir(), demosDir: tmpdir() }), {
    drawingOf: () => counted,
    place: async (_, [placing]) => void moved.push(placing!.move!.world.x),
  });
  const save = (start: number, x: number) => {
    const page = { x: start, y: 0, width: 900, height: 100, unit: 1 };
    const move = { drawn: { x: 0, y: 0 }, world: { x, y: 0 } };
    return place("Tide", [{ placedOn: { page, shapes: [] }, move }]);
  };
  // The server has just begun, and its pages are on their way back.
  await save(-10, 10);
  expect(moved).toEqual([]);
  const now = performance.now();
  vi.spyOn(performance, "now").mockImplementation(() => now + 10_000);
  await vi.waitFor(() => expect(moved).toEqual([10]));

  counted = drawing(-10);
  await save(-20, 10);
  await save(-30, 20);
  expect(moved).toEqual([10]);
  counted = drawing(-30);
  await vi.waitFor(() => expect(moved).toEqual([10, 20]));
});
