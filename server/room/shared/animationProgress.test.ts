import { expect, test } from "vitest";
import { type AnimationState, progressAt } from "../../../common/animationProgress.ts";
import { afterArming } from "./animationProgress.ts";

const running: AnimationState = { state: "running", startedAt: 1000, dur: 2, resumeT: 0.25 };

test.each<[string, AnimationState, number]>([
  ["from its start and length", running, 0.75],
  [
    "from the last heartbeat when its length is unknown",
    { state: "running", startedAt: 1, lastKnownT: 0.3 },
    0.3,
  ],
  ["from where it resumed when nothing else is known", { resumeT: 0.1 }, 0.1],
  ["from where it was paused", { ...running, state: "paused", lastKnownT: 0.4 }, 0.4],
  ["from nothing", {}, 0],
])("progress is known %s", (_, state, progress) => {
  expect(progressAt(state, 6000)).toBeCloseTo(progress);
});

test("an animation resumes where it was paused, and keeps its length", () => {
  const paused = afterArming(running, { type: "arm_sync", uid: "a", state: "paused" }, 6000);
  expect(paused).toMatchObject({ state: "paused", pausedAt: 6000, lastKnownT: 0.75 });
  const onItsWayBack = { resumeT: 0.3, dir: -1, round: 2 };
  const told = afterArming(running, { type: "arm_sync", uid: "a", state: "paused", ...onItsWayBack }, 6000);
  expect(told).toMatchObject({ lastKnownT: 0.3, dir: -1, round: 2 });
  const resumed = afterArming(paused, { type: "arm_sync", uid: "a", state: "running" }, 9000);
  expect(resumed).toMatchObject({ state: "running", startedAt: 9000, resumeT: 0.75, dur: 2 });
});
