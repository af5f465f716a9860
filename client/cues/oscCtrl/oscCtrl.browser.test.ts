import { beforeEach, expect, test, vi } from "vitest";
import { pass, testInOwnTime } from "../../animation/animationForTests.ts";
import { get } from "../../control/paramBus.ts";
import { jump, openScore, play } from "../../engine/scoreForTests.ts";
import "./oscCtrl.ts";

const sent = vi.hoisted(() => [] as { value: number; t: number }[]);
vi.mock("../../control/oscOutput.ts", () => ({ sendOSC: (message: (typeof sent)[0]) => sent.push(message) }));

testInOwnTime();
beforeEach(() => {
  sent.length = 0;
});

const lane = (data: string, params = "") =>
  openScore(`<path d="${data}" fill="none" data-velmora="oscCtrl(addr:/cut, uid:cut, max:100${params})"/>`);

async function stand(x: number): Promise<void> {
  play(x);
  await pass(0.1);
}

test.each([
  ["upwards", "M100 80 L300 20", [0, 50, 100]],
  ["drawn from its right end", "M300 20 L100 80", [100, 50, 0]],
  ["flat", "M100 50 H300", [50]],
])("the height of a path %s goes out while the playhead is on it", async (_, data, values) => {
  await lane(data);
  expect(document.querySelector(".velmora-overlay")?.textContent).toBe("/velmora/control/cut");
  for (const x of [90, 100, 200, 300, 310]) await stand(x);
  expect(sent.map(({ value }) => Math.round(value))).toEqual(values);
});

test("a lane tells what changes, or all the time, and what a jump finds is a signal's new beginning", async () => {
  await lane("M100 80 L300 20");
  await stand(200);
  await stand(200.4);
  expect(sent).toHaveLength(1);
  await stand(201.2);
  expect(sent).toHaveLength(2);
  jump(250);
  await pass(0.1);
  expect(get("cut.v")).toBeCloseTo(0.75);

  await lane("M100 80 L300 20", ", mode:stream");
  sent.length = 0;
  play(200);
  await pass(1);
  expect(sent.length).toBeGreaterThan(8);
});
