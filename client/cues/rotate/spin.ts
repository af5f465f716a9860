/*
 * Keeps an element rotating by adding up an angle on each tick, while an animation loop underneath
 * counts the rounds and says when the run is over. The angle is shared state: the ticks, the
 * reports, the phase and the round count all read it. What is returned is the loop with its phase
 * methods replaced, so that callers deal in full turns of the element and not in rounds of the
 * loop.
 */
import { createAnimationLoop } from "../../animation/animationLoop.ts";
import { plainSeconds } from "../../animation/lists/stepDurations.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { evalMaybeRandom } from "../../parser/randomValues.ts";
import { angleOf, reportAngle, turnTo } from "./rotator.ts";

const USUAL_SECONDS = 2;

/** Turns on and on, `dir` times in `dur` seconds. Random values are drawn anew for each round. */
export function spin(stage: Stage, { dir, dur, loop, bipolar }: ParamsOf<"cueRotate">): Run {
  const { element, cfg, life, resumeAt, followSpeed } = stage;
  let seconds = plainSeconds(dur, USUAL_SECONDS);
  let turns = drawTurns(dir);
  followSpeed(dur, { baseDur: seconds, minDur: 0.5, maxDur: 120, bipolar: isOn(bipolar) });

  /** A wheel that is started again goes on from where it stands. */
  const beginning = resumeAt === null ? angleOf(element) : 0;
  let angle = beginning;
  let clock = 0;
  const run = createAnimationLoop({
    dur: seconds,
    loop: Number(loop) || 0,
    getSpeed: () => cfg.speedMultiplier,
    onComplete: life.dispose,
    onTick(_phase, dt) {
      // With 2 turns in 4 seconds at speed 1, a tick of 0.5 s adds 2 * 360 * 0.5 / 4 = 90 degrees.
      angle += (turns * 360 * cfg.speedMultiplier * dt) / seconds;
      clock += dt * 1000;
      turnTo(element, angle);
      reportAngle(stage, angle, phaseOf(angle), clock);
    },
    onLoopComplete() {
      turns = drawTurns(dir);
      seconds = plainSeconds(dur, seconds);
    },
  });
  const turning: Run = {
    ...run,
    getPhase: () => phaseOf(angle),
    getCounts: () => ({ round: Math.floor(angle / 360) }),
    setPhase(phase, { round = Math.floor(angle / 360) } = {}) {
      angle = (round + phase) * 360;
      turnTo(element, angle);
      // Turns the angle back into rounds of the loop. From a beginning of 0 with 2 turns a round,
      // phase 0.5 of round 3 is 1260 degrees, which is 1.75 rounds, so the loop goes to 0.75 of
      // its round 1.
      const rounds = Math.max(0, (angle - beginning) / 360 / turns);
      run.setPhase(rounds % 1, { round: Math.floor(rounds) });
    },
  };
  if (resumeAt) takeTo(turning, resumeAt);
  run.start();
  return turning;
}

function phaseOf(angle: number): number {
  return angle / 360 - Math.floor(angle / 360);
}

/** Turns for each round, backwards below 0. */
function drawTurns(dir: CueValue | undefined): number {
  // 0 and what is no number become 1, so the division by `turns` in `setPhase` never meets a zero.
  return Number(evalMaybeRandom(dir)) || 1;
}

function isOn(value: CueValue | undefined): boolean {
  return value === true || value === 1 || value === "1";
}
