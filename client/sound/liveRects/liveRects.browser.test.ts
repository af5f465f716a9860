/*
 * Drives live rectangles in a real browser: two are created by key, dragged by body and edges,
 * then removed singly and by a panic. Checks build on each other, since every drag starts from the
 * box the last one left.
 */
import { expect, test } from "vitest";
import { openScore } from "../../engine/scoreForTests.ts";
import { panic } from "../panic.ts";
import { createLiveAudioRect, onLiveRectResized, removeLiveAudioRect } from "./liveRects.ts";

const SIDES = ["x", "y", "width", "height"] as const;
const boxOf = (rect: Element) => SIDES.map((side) => Math.round(Number(rect.getAttribute(side))));

/** The drawing counts coarsely: a unit of its places is a fifth of its own, and a tenth of a pixel. */
function drag(area: Element, [dx, dy]: [number, number]): void {
  const { left, top, width, height } = area.getBoundingClientRect();
  // An edge's grip is centred on that edge, so pressing its middle makes the edge follow the
  // pointer without a jump.
  const [x, y] = [left + width / 2, top + height / 2];
  const point = (type: string, on: EventTarget, clientX: number, clientY: number) =>
    on.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY, pointerId: 1 }));
  point("pointerdown", area, x, y);
  point("pointermove", window, x + dx, y + dy);
  point("pointerup", window, x + dx, y + dy);
}

test("sounds without an element get places below each other, which hands move and stretch", async () => {
  const svg = await openScore("");
  const rect = createLiveAudioRect(svg, "one")!;
  const next = createLiveAudioRect(svg, "two")!;
  expect(createLiveAudioRect(svg, "one")).toBe(rect);
  const [x, y, width, height] = boxOf(rect) as [number, number, number, number];
  expect([width, height]).toEqual([400, 120]);
  // 140 is the height of 120 and the gap of 20.
  expect(boxOf(next)).toEqual([x, y + 140, 400, 120]);
  // In the window it is as large as on other scores, and no part of it lies beyond the drawing.
  const [place, drawing] = [rect.getBoundingClientRect(), svg.getBoundingClientRect()];
  expect(place.width).toBeCloseTo(40);
  expect(place.left >= drawing.left && place.bottom <= drawing.bottom).toBe(true);

  const told: string[] = [];
  onLiveRectResized((_, key) => told.push(key));
  const [right, bottom, top] = [...rect.parentElement!.parentElement!.querySelectorAll("rect")];
  drag(rect, [10, 20]);
  expect(rect.getAttribute("transform")).toBe("translate(100, 200)");
  drag(right!, [10, 0]);
  drag(bottom!, [0, 6]);
  // Moving wrote only the transform, so x and y are as before; 10 and 6 pixels added 100 and 60
  // units.
  expect(boxOf(rect)).toEqual([x, y, 500, 180]);
  drag(right!, [-900, 0]);
  drag(top!, [0, 900]);
  // Both edges stop at the smallest size: the bottom stays at y + 180, so a height of 40 puts the
  // top at y + 140.
  expect(boxOf(rect)).toEqual([x, y + 140, 60, 40]);
  // Four edges were let go; moving the body tells nothing.
  expect(told).toEqual(["one", "one", "one", "one"]);

  removeLiveAudioRect("one");
  expect(rect.isConnected).toBe(false);
  panic();
  expect(next.isConnected).toBe(false);
});
