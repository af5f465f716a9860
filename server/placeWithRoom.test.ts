import { mkdtemp, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { placeWithRoom } from "./placeWithRoom.ts";
import type { Room } from "./room/room.ts";

test("notes go with their music as the room begins to count by its save, and once for all saves until then", async () => {
  const folder = await mkdtemp(join(tmpdir(), "velmora-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const score = join(folder, "score.svg");
  let counted: ReturnType<Room["drawingOf"]> = null;
  const moved: number[] = [];
  const added = placeWithRoom(
    { resolveProjectFile: async (_, file = "") => join(folder, file) },
    {
      drawingOf: () => counted,
      placedOn: async () => [],
      place: async (_, [placing]) => void moved.push(placing!.move!.world.x),
    },
  );
  const save = async (second: number, x: number) => {
    await writeFile(score, "<svg/>");
    await utimes(score, second, second + 0.4);
    const page = { x: 0, y: 0, width: 900, height: 100, unit: 1 };
    const move = { drawn: { x: 0, y: 0 }, world: { x, y: 0 } };
    await added.placedOn("Tide");
    await added.place("Tide", [{ placedOn: { page, shapes: [] }, move }]);
  };
  const show = (second: number) => {
    counted = { file: "score.svg", saved: second * 1000, start: 0, length: 900, breadth: 100 };
  };
  // The server has just begun, and its pages are on their way back.
  await save(1, 10);
  expect(moved).toEqual([]);
  const now = performance.now();
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now + 10_000);
  onTestFinished(() => clock.mockRestore());
  await vi.waitFor(() => expect(moved).toEqual([10]));

  show(1);
  await save(2, 10);
  await save(3, 20);
  expect(moved).toEqual([10]);
  show(3);
  await vi.waitFor(() => expect(moved).toEqual([10, 20]));

  // Whoever looks at the next save may still be comparing it.
  await save(4, 10);
  await added.placedOn("Tide");
  show(4);
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(moved).toEqual([10, 20]);
});
