import { expect, test } from "vitest";
import { runFrame } from "../core/frame.ts";
import { geometry } from "../state/geometry.ts";
import { followOverlays, layOver } from "./overlays.ts";

const SHAPES = `<g id="group"><rect id="shape" x="100" y="20" width="50" height="40"/></g>`;
const score = (width: number) =>
  `<div id="scrollStage" style="position: relative; width: ${width}px"><svg viewBox="0 0 1000 100" style="display: block; width: 100%">${SHAPES}</svg></div>`;
const page = (width: number) =>
  `<svg id="pageSVG" viewBox="0 0 1000 100" width="${width}" height="${width / 10}">${SHAPES}</svg>`;

const middle = (box: DOMRect) => new DOMPoint(box.x + box.width / 2, box.y + box.height / 2);

test.each([
  ["the score", score],
  ["a page", page],
])("a label on %s keeps its size at every zoom and stands where its anchor says", async (_, draw) => {
  for (const width of [500, 2000]) {
    document.body.innerHTML = draw(width);
    geometry.scoreContainer = document.querySelector("#scrollStage");
    const shape = document.getElementById("shape")!;
    const label = document.createElement("div");
    label.style.cssText = "position: absolute; width: 30px; height: 12px";
    const remove = layOver(shape, label, { keepsSize: true, anchor: middle });
    await runFrame(0);
    const seen = label.getBoundingClientRect();
    const place = middle(shape.getBoundingClientRect());
    expect([seen.x, seen.y, seen.width, seen.height].map(Math.round)).toEqual([
      Math.round(place.x),
      Math.round(place.y),
      30,
      12,
    ]);
    remove();
    expect(label.isConnected).toBe(false);
  }
});

test("what is known to move has its overlays follow in the next frame, however many others there are", async () => {
  document.body.innerHTML = score(1000);
  const svg = document.querySelector("svg")!;
  for (let count = 0; count < 50; count++) {
    const other = svg.appendChild(document.getElementById("shape")!.cloneNode() as Element);
    layOver(other, document.createElement("i"));
  }
  const area = document.createElement("b");
  layOver(document.getElementById("shape")!, area);
  await runFrame(0);
  await runFrame(16);
  const group = document.getElementById("group")!;
  group.setAttribute("transform", "translate(300 0)");
  followOverlays(group);
  await runFrame(32);
  expect(area.style.left).toBe("40%");
});
