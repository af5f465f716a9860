import { beforeEach, expect, test, vi } from "vitest";
import { openLineForTests } from "../../core/openLineForTests.ts";
import { handleSocketMessage } from "../../core/room.ts";
import { openScore } from "../../engine/scoreForTests.ts";
import { identity } from "../../state/identity.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { togglePointerShare } from "./pointerShare.ts";

const told = openLineForTests();

const hear = (message: object) => handleSocketMessage(JSON.stringify(message));
const pointAt = (clientName: string, x: number | null, y: number | null, clientColor?: string) =>
  hear({ type: "pointer_position", x, y, clientName, clientColor });
const disks = () =>
  [...document.querySelectorAll("#pointer-share-overlay circle")].map((disk) =>
    ["cx", "cy", "fill"].map((name) => disk.getAttribute(name)).join(" "),
  );

beforeEach(async () => {
  Object.assign(identity, { localClientName: "Ada", localClientColor: "#112233" });
  await reachMoment("opening");
  await openScore("");
  await reachMoment("drawn");
  told.length = 0;
});

test("leaves the disk where the pointer comes to rest", async () => {
  togglePointerShare();
  for (const clientX of [100, 110, 120]) {
    document.body.dispatchEvent(new PointerEvent("pointermove", { clientX, clientY: 30, bubbles: true }));
  }
  const [own] = disks();
  await vi.waitFor(() => expect(told).toHaveLength(2));
  expect(own).toContain(`${(told[1] as { x: number }).x} `);
  togglePointerShare();
});

test("tells the room where the performer points, twenty times a second at most, and when they stop", () => {
  const start = performance.now() + 1000;
  const clock = vi.spyOn(performance, "now");
  togglePointerShare();
  for (const [time, clientX] of [
    [0, 100],
    [30, 110],
    [55, 120],
  ] as const) {
    clock.mockReturnValue(start + time);
    document.body.dispatchEvent(new PointerEvent("pointermove", { clientX, clientY: 30, bubbles: true }));
  }
  expect(disks()).toHaveLength(1);
  togglePointerShare();
  expect(disks()).toEqual([]);
  const positions = told.map((message) => (message.type === "pointer_position" ? message.x : message.type));
  const [first, last] = positions as [number, number];
  expect(positions).toEqual([first, last, null]);
  expect(last).toBeGreaterThan(first);
  clock.mockRestore();
});

test("shows where the others point for as long as they are there", () => {
  pointAt("Ada", 1, 2);
  pointAt("Ben", 100, 20);
  pointAt("Cem", 300, 20, "#ff0000");
  expect(disks()).toEqual(["100 20 #64b4ff", "300 20 #ff0000"]);
  pointAt("Ben", 2000, -20, "#00ff00");
  pointAt("Cem", null, 12);
  pointAt("Dora", null, null);
  expect(disks()).toEqual(["2000 -20 #00ff00"]);
  hear({ type: "client_list", clients: [] });
  expect(disks()).toEqual([]);
});
