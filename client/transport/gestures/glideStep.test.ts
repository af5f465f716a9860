import { expect, test } from "vitest";
import { glideStep } from "./glideStep.ts";

/** Where a score comes to rest, and after how many seconds, on a screen with this many frames a second. */
function glide(speed: number, framesPerSecond: number) {
  let x = 0;
  let frames = 0;
  for (; Math.abs(speed) >= 5; frames++) {
    const step = glideStep(speed, 1 / framesPerSecond, 0.95);
    x += step.distance;
    speed = step.speed;
  }
  return { x, seconds: frames / framesPerSecond };
}

test("a glide ends at the same place on every screen", () => {
  const slow = glide(1000, 60);
  expect(slow.seconds).toBeCloseTo(1.65, 1);
  expect(slow.x).toBeCloseTo(310, -1);
  expect(glide(1000, 144).x).toBeCloseTo(slow.x, 0);
  expect(glide(-1000, 60).x).toBe(-slow.x);
});
