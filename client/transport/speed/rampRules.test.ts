import { expect, test } from "vitest";
import { rampAt, rampEase, type SpeedRamp, stepOf } from "./rampRules.ts";

const slowing: SpeedRamp = {
  start: 3,
  end: 1,
  easing: rampEase("ease-out"),
  over: { kind: "stretch", from: 100, to: 200 },
};

test.each([
  ["before the stretch", 50, 3],
  ["early on, when most of it happens", 150, 1.5],
  ["at its end", 200, 1],
])("a ramp over a stretch follows the playhead: %s", (_, x, speed) => {
  expect(rampAt(slowing, 0, x)).toEqual({ speed, isOver: x === 200 });
});

test("a ramp in time is over when its time is, and runs the same way to the left", () => {
  const rising: SpeedRamp = {
    ...slowing,
    easing: rampEase("none such"),
    over: { kind: "time", startTime: 1000, durationMs: 500 },
  };
  expect([1000, 1250, 1600].map((now) => rampAt(rising, now, 0).speed)).toEqual([3, 2, 1]);
  const toTheLeft: SpeedRamp = { ...slowing, over: { kind: "stretch", from: 200, to: 100 } };
  expect(rampAt(toTheLeft, 0, 250).speed).toBe(3);
});

test("pages whose frames come at different moments tell the room the same steps, and not many", () => {
  const told = (offset: number) => {
    const steps = new Set<number>();
    for (let speed = 3 - offset; speed > 1; speed -= 0.03) steps.add(stepOf(slowing, 2, speed));
    return [...steps];
  };
  expect(told(0)).toEqual(told(0.017));
  expect(told(0)).toHaveLength(8);
});
