import { makeListeners } from "../core/listeners.ts";
import type { ArgsOf } from "../parser/ast.ts";
import type { MovingType } from "../parser/kinds/cueKinds.ts";
import { isObjectTrig } from "../parser/trigModes.ts";
import { followOverlays } from "../score/overlays.ts";
import { isOnScore } from "../score/worldCoords.ts";
import { scopeOf } from "../state/cueScope.ts";
import { type AnimCfg, readCommonArguments } from "./animCfg.ts";
import { showHowItStands } from "./arming/looks.ts";
import { appear, arm, awaitStart, beginRun, letGo, newCourse, takeBack, waitsForHand } from "./course.ts";
import type { AnyPlan, ElementBehaviour, Manners } from "./elementBehaviour.ts";
import { scheduleCueStart, scheduleFurtherStart } from "./pendingStarts.ts";
import { animationOn, animationsOn } from "./registry.ts";
import type { RunPlace } from "./run.ts";
import { makeStage } from "./stage.ts";

/** What a cue has asked for. */
export interface Request<Type extends MovingType, Plan extends AnyPlan> {
  readonly element: SVGGraphicsElement;
  readonly kind: string;
  readonly uid: string;
  readonly args: ArgsOf<Type>;
  readonly plan: Plan;
  readonly fromCueTrigger: boolean;
  /** The element bears the cue, and no button or other cue has brought it. */
  readonly isOwn: boolean;
  /** Performers can switch its OSC and its states. */
  readonly hasToggles: boolean;
}

export interface ElementAnimation {
  readonly cfg: AnimCfg;
  /** Starts it as its cue does: after its delay, and only to arm it while it waits for a performer. */
  readonly start: () => void;
}

const takenBack = makeListeners<[moved: Element]>("[velmoraAnim] Something outlasts the way back:");

/** Called when what moves an element is back at its start. */
export const onTakenBack = takenBack.add;

/** Puts the element into the look in which it waits, and knows how to start it and how to take it back. */
export function prepareAnimation<Type extends MovingType, Plan extends AnyPlan>(
  behaviour: ElementBehaviour<Type, Plan>,
  request: Request<Type, Plan>,
): ElementAnimation {
  const { element, kind, uid, args, plan, fromCueTrigger, isOwn, hasToggles } = request;
  const { manners = {} } = behaviour;
  const written = readCommonArguments(args);
  const cfg: AnimCfg = {
    ...written,
    ...(!hasToggles && { oscToggle: false, toggleStates: null, toggleColors: null, onToggle: null }),
    uid,
    kind,
    mode: plan.mode,
    fromCueTrigger,
    label: manners.label ?? null,
    valueAt: plan.isBound ? undefined : manners.valueAt,
    startsWithScore: plan.isBound || (isOwn && startsWithScore(written.trig, element, manners)),
    ...plan.shared,
    ...newCourse(written._waitsAs, fromCueTrigger && (written._armed || written.trig !== "auto")),
    speedMultiplier: 1,
    _start(at) {
      if (manners.delaysHits && at === undefined) start();
      else begin(at ?? null);
    },
    _reset() {
      takeBack(cfg);
      putBack();
      takenBack.tell(element);
      wait();
      if (plan.isBound) start();
    },
  };
  // The run goes on from where the playhead finds it, but who has not said `trig:auto` wants to see it appear there.
  const appearsAtStart = fromCueTrigger || args.some(({ type }) => type === "trig") || !isOnScore(element);

  const animated = { el: element, cfg };
  const putBack = () => behaviour.rest?.(makeStage(element, cfg));
  const wait = () => {
    showHowItStands(element, cfg, cfg._armState === "armed" ? cfg._armFade : 0);
    behaviour.pose?.(makeStage(element, cfg), plan);
    if (manners.showsAtOnce) arm(animated);
    if (manners.showsAtOnce && cfg._fadeIn === undefined) appear(animated);
  };
  const begin = (at: RunPlace | null) => {
    if (waitsForHand(cfg)) {
      arm(animated);
      return;
    }
    if (cfg._fadeIn === undefined || appearsAtStart) appear(animated);
    // Two runs of one kind would pull at the element.
    for (const { cfg: other } of animationsOn(element))
      if (other._anim && other.kind === kind && other !== cfg) letGo(other);
    beginRun(cfg, at, () => {
      const held = scopeOf(element).child();
      const stage = makeStage(element, cfg, { resumeAt: at, life: held.child() });
      const run = behaviour.begin(stage, plan);
      if (run) held.add(run.stop);
      else held.dispose();
      return run && { ...run, stop: held.dispose };
    });
    followOverlays(element);
  };
  const start = () => {
    awaitStart(cfg);
    if (!manners.beginsAnew) scheduleCueStart(cfg.start, () => begin(null), uid, scopeOf(element));
    // By then its cue may have fired once more, and its last firing counts.
    else
      scheduleFurtherStart(cfg.start, () => animationOn(element, uid)?.cfg._start(), uid, scopeOf(element));
  };
  // Once its cues go, it stands as it was drawn.
  if (!animationOn(element, uid)) scopeOf(element).add(putBack);
  wait();
  return { cfg, start };
}

function startsWithScore(trig: string, element: Element, { startsAsWritten }: Manners): boolean {
  if (trig === "auto") return true;
  if (startsAsWritten || isObjectTrig(trig)) return false;
  // No playhead ever comes by on a page.
  return trig === "playhead" && !isOnScore(element);
}
