import { createAlternatingLoop, createAnimationLoop } from "../../animation/animationLoop.ts";
import type { AnimCfg } from "../../animation/animCfg.ts";
import { setupParamBinding } from "../../animation/cueParamBinding.ts";
import { type LoopRun, type RunCounts, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import { isSignalRef } from "../../control/paramBinding.ts";
import { makeListeners } from "../../core/listeners.ts";
import type { Scope } from "../../core/scope.ts";
import { whatFollows } from "../../engine/cueNext.ts";
import type { CueValue } from "../../parser/ast.ts";
import { planPass } from "./passPlan.ts";
import type { PathPlan, Turn } from "./pathPlan.ts";
import { makePositionOutput } from "./positionOutput.ts";
import type { Traveller } from "./traveller.ts";
import { phaseNear, positionOn } from "./traversal.ts";

export interface JourneyRun extends LoopRun {
  readonly cfg: AnimCfg;
  readonly traveller: Traveller;
  /** Tells performers something beside its path. */
  readonly note: Stage["note"];
  /** Goes on from the moment of its traversal that is nearest to a position 0..1 on the path. */
  goOnFrom(position: number): void;
}

const journeys = new WeakMap<Element, JourneyRun>();

/** The last run that has begun on an element. */
export function journeyOf(element: Element): JourneyRun | undefined {
  return journeys.get(element);
}

const pauses = makeListeners<[journey: JourneyRun, pause: Scope]>("[o2p] What joins a pause failed:");

/** Called when an object rests on its way, by a hand or because nobody sees it. The scope ends when it goes on. */
export const onJourneyPaused = pauses.add;

/** Carries an object along its path, round after round or there and back. */
export function runAlong(stage: Stage, plan: PathPlan, traveller: Traveller): JourneyRun {
  const { cfg, life, resumeAt, followSpeed } = stage;
  const { mode, end, eases, loop, seconds, next } = plan;
  const goOn = whatFollows(next?.cue);
  const start = plan.start ?? traveller.drawnAt;
  const traversal = { mode, start, end, isClosed: traveller.table.isClosed };
  const output = makePositionOutput(stage, traveller);
  const turnSpeed = followTurnSpeed(stage, plan.turn);
  followSpeed(plan.dur, { baseDur: seconds, minDur: 0.5, maxDur: 120, bipolar: plan.bipolar });

  const isOver = ({ round = 0 }: RunCounts) => loop > 0 && round >= loop;
  /** It has ended before it begins here, and what follows it has been done. */
  const wasOver = isOver(resumeAt ?? {});
  const alternates = mode === "alternate";
  const durs = takesTurns(plan, cfg.uid) ? plan.durs : null;
  const planFor = (pass: number) => durs && planPass({ at: plan.at, durs, eases, start, pass });
  let pass = planFor(0);
  let clock = 0;

  const place = (phase: number, direction = run.getDirection() ?? 1) => {
    const { round = 0 } = run.getCounts();
    const ease =
      pass?.ease ?? eases[(alternates ? round * 2 + (direction < 0 ? 1 : 0) : round) % eases.length];
    return positionOn(traversal, ease?.(phase) ?? phase, direction);
  };
  const make = alternates ? createAlternatingLoop : createAnimationLoop;
  const run = make({
    // There and back is one round.
    dur: pass?.seconds ?? (alternates ? seconds / 2 : seconds),
    loop,
    getSpeed: () => cfg.speedMultiplier,
    onTick(phase, dt, direction) {
      clock += dt * 1000;
      traveller.spin(turnSpeed() * dt);
      traveller.moveTo(place(phase, direction));
      output.tell({ progress: phase, clock });
    },
    onLoopComplete() {
      const ends = [1 - run.getPhase(), run.getPhase()].map((phase) => traveller.table.at(place(phase)));
      if (!alternates) output.leapt(ends[0]!, ends[1]!);
      planAnew();
      if (next?.isAfterEach) goOn({ force: false });
    },
    onComplete() {
      if (!plan.freeze) {
        const { point } = traveller;
        traveller.moveTo(start);
        output.jumped(point);
        output.tell({ progress: 1, clock });
      }
      life.dispose();
      if (!wasOver) goOn({ force: false });
    },
  });
  const planAnew = () => {
    pass = planFor(run.getCounts().round ?? 0);
    if (pass) run.setDur(pass.seconds);
  };
  let pause: Scope | undefined;
  const journey: JourneyRun = {
    ...run,
    cfg,
    traveller,
    note: stage.note,
    pause() {
      run.pause();
      if (pause) return;
      pause = life.child();
      pauses.tell(journey, pause);
    },
    play(since) {
      pause?.dispose();
      pause = undefined;
      run.play(since);
    },
    setPhase(phase, counts) {
      const [before, wasIn] = [run.getPhase(), run.getCounts().round ?? 0];
      run.setPhase(phase, counts);
      planAnew();
      // What turns for itself has done so all the time that is left out here.
      const rounds = (run.getCounts().round ?? 0) - wasIn + (alternates ? 0 : run.getPhase() - before);
      traveller.spin(turnSpeed() * rounds * seconds);
      const { point } = traveller;
      const isBack = isOver(run.getCounts()) && !plan.freeze;
      traveller.moveTo(isBack ? start : place(run.getPhase()));
      output.jumped(point);
    },
    goOnFrom: (position) => journey.setPhase(phaseNear(position, place)),
  };
  journeys.set(traveller.element, journey);
  if (resumeAt) takeTo(journey, resumeAt);
  run.start();
  return journey;
}

/** Whether each stretch of the path takes its own time. */
function takesTurns({ mode, end, durs, at, seconds }: PathPlan, uid: string): boolean {
  if (!durs) {
    if (at.length > 0)
      console.warn(`[o2p] ${uid}: at:[…] needs a dur:[…] list to time the segments — ignoring it`);
    return false;
  }
  if (mode === "alternate") {
    console.warn(`[o2p] ${uid}: dur:[…] is not supported in mode:alternate — using dur:${seconds} instead`);
    return false;
  }
  if (mode !== "forward" || end !== 1) {
    console.warn(`[o2p] ${uid}: dur:[…] needs mode:forward with end:1 — using dur:${seconds} instead`);
    return false;
  }
  const stretches = at.length + 1;
  if (durs.length % stretches > 0)
    console.warn(
      `[o2p] ${uid}: ${durs.length} dur entries over ${stretches} segments — the list cycles mid-traversal, which is usually a typo`,
    );
  return true;
}

/** Degrees a second. */
function followTurnSpeed({ cfg, life }: Stage, turn: Turn): () => number {
  if (turn.type !== "spin") return () => 0;
  const holder = { uid: cfg.uid, kind: cfg.kind, rotspeed: 0 };
  const silent = plainNumber(turn.speed);
  life.add(setupParamBinding(holder, "rotspeed", turn.speed, { min: 0, max: 30, default: silent }).unbind);
  return () => holder.rotspeed * turn.direction;
}

/** What follows a signal begins at the low end of its range. */
function plainNumber(speed: CueValue | undefined): number {
  return isSignalRef(speed) && speed.type !== "combine" ? (speed.range?.[0] ?? 0) : 0;
}
