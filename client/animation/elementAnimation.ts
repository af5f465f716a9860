import { runAfter } from "../core/runAfter.ts";
import type { ArgsOf } from "../parser/ast.ts";
import { isObjectTrig } from "../parser/trigModes.ts";
import { isOnScore } from "../score/worldCoords.ts";
import { scopeOf } from "../state/cueScope.ts";
import { scoreDrawing } from "../state/geometry.ts";
import { type AnimCfg, type MovingType, readCommonArguments } from "./animCfg.ts";
import { readInit } from "./arming/armRules.ts";
import { applyPrestateBeforeStart, applyPrestateOnStart, armElement, triggerFadeIn } from "./arming/looks.ts";
import type { AnyPlan, ElementBehaviour, Manners } from "./elementBehaviour.ts";
import { cancelPendingStartByUid, scheduleCueStart } from "./pendingStarts.ts";
import type { RunPlace } from "./run.ts";
import { endRun, holdRun, takeInHand } from "./runsInHand.ts";
import { makeStage } from "./stage.ts";

/** What a cue has asked for. */
export interface Request<Type extends MovingType, Plan extends AnyPlan> {
  readonly element: SVGGraphicsElement;
  readonly kind: string;
  readonly uid: string;
  readonly args: ArgsOf<Type>;
  readonly plan: Plan;
  readonly fromCueTrigger: boolean;
}

export interface ElementAnimation {
  readonly cfg: AnimCfg;
  /** Starts it as its cue does: after its delay, and only to arm it while it waits for a performer. */
  readonly start: () => void;
}

/** Puts the element into the look in which it waits, and knows how to start it and how to take it back. */
export function prepareAnimation<Type extends MovingType, Plan extends AnyPlan>(
  behaviour: ElementBehaviour<Type, Plan>,
  request: Request<Type, Plan>,
): ElementAnimation {
  const { element, kind, uid, args, plan, fromCueTrigger } = request;
  const { manners = {} } = behaviour;
  const written = readCommonArguments(args);
  const cfg: AnimCfg = {
    ...written,
    ...(!manners.hasToggles && { oscToggle: false, toggleStates: null, toggleColors: null, onToggle: null }),
    uid,
    kind,
    mode: plan.mode,
    fromCueTrigger,
    label: manners.label ?? null,
    valueAt: plan.isBound ? undefined : manners.valueAt,
    startsWithScore: plan.isBound || startsWithScore(written.trig, element, manners),
    ...plan.shared,
    _fadeInTriggered: false,
    _anim: null,
    speedMultiplier: 1,
    _stopped: false,
    _begunAt: 0,
    _start(at) {
      if (manners.delaysHits && at === undefined) start();
      else begin(at ?? null);
    },
    _reset() {
      cancelPendingStartByUid(uid);
      starts.dispose();
      starts = scopeOf(element).child();
      cfg._anim?.stop();
      cfg._anim = null;
      cfg._currentT = undefined;
      cfg._stopped = true;
      cfg._fadeInTriggered = false;
      // An armed one waits for its cue again.
      cfg._armState = cfg._armed ? readInit(cfg.init, cfg.trig)._armState : "idle";
      putBack();
      wait();
      if (plan.isBound) start();
    },
  };
  // The run goes on from where the playhead finds it, but who has not said `trig:auto` wants to see it appear there.
  const appearsAtStart = fromCueTrigger || args.some(({ type }) => type === "trig") || !isOnScore(element);

  const putBack = () => behaviour.rest?.(makeStage(element, cfg));
  const wait = () => {
    applyPrestateBeforeStart(element, cfg);
    behaviour.pose?.(makeStage(element, cfg), plan);
    if (manners.showsAtOnce) applyPrestateOnStart(element, cfg);
  };
  const begin = (at: RunPlace | null) => {
    const isAwaited = cfg._armState === "registered" || cfg._armState === "armed";
    if (cfg._armed && isAwaited) {
      armElement(element, cfg);
      return;
    }
    if (!cfg._armed) cfg._armState = "running";
    applyPrestateOnStart(element, cfg);
    if (appearsAtStart) triggerFadeIn(element, cfg);
    endRun(element, kind);
    cfg._stopped = false;
    if (at === null) cfg._begunAt = performance.now();
    const life = scopeOf(element).child();
    const run = behaviour.begin(makeStage(element, cfg, { resumeAt: at, life }), plan);
    cfg._anim = run && {
      ...run,
      stop() {
        run.stop();
        life.dispose();
      },
    };
    holdRun(element, cfg, cfg._anim);
  };
  /** What is due to begin, until a reset. */
  let starts = scopeOf(element).child();
  const start = () => {
    const { signal } = starts;
    if (!manners.delaysEachFiring) scheduleCueStart(cfg.start, () => begin(null), uid, starts);
    else if (cfg.start > 0) runAfter(cfg.start * 1000, () => signal.aborted || begin(null));
    else begin(null);
  };
  takeInHand(element, cfg, putBack);
  wait();
  return { cfg, start };
}

function startsWithScore(trig: string, element: Element, { waitsOnPages }: Manners): boolean {
  if (trig === "auto") return true;
  if (waitsOnPages || isObjectTrig(trig)) return false;
  // No playhead ever comes by on a page, or in a project of pages alone.
  return scoreDrawing() === null || (trig === "playhead" && !isOnScore(element));
}
