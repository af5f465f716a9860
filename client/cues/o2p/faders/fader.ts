import { within01 } from "../../../../common/within01.ts";
import { type AnimCfg, readCommonArguments } from "../../../animation/animCfg.ts";
import { newCourse } from "../../../animation/course.ts";
import { createHitLabel, type HitLabel, updateHitLabelValue } from "../../../animation/labels/hitLabels.ts";
import { leadership } from "../../../animation/leadership.ts";
import { raise } from "../../../animation/raise.ts";
import { registerAnimation } from "../../../animation/registry.ts";
import { onResetAll } from "../../../animation/resets.ts";
import { makeStage } from "../../../animation/stage.ts";
import { registerFaderUpdateCallback } from "../../../control/faderDefaults.ts";
import { forgetSource } from "../../../control/publishSignal.ts";
import { normalizeHmodeValue } from "../../../control/rotationMath.ts";
import type { DoneBy } from "../../../core/happening.ts";
import { makeListeners } from "../../../core/listeners.ts";
import { callOff, runAfter, type Timer } from "../../../core/runAfter.ts";
import type { Scope } from "../../../core/scope.ts";
import type { ArgsOf, ParamsOf } from "../../../parser/ast.ts";
import { lastOfEach } from "../../../parser/cueParameter.ts";
import type { FaderPlace } from "../../../presets/pathFaders.ts";
import { handTable } from "../../../score/pathTable.ts";
import { scopeOf } from "../../../state/cueScope.ts";
import { readPathPlan } from "../pathPlan.ts";
import { makePositionOutput } from "../positionOutput.ts";
import { giveWay, type Traveller } from "../traveller.ts";
import { shareFader } from "./shareFader.ts";

/** An object that performers move along its path. Every page shows where it is. */
export interface Fader {
  /** Names it in the room, on the signal bus and in OSC. */
  readonly uid: string;
  readonly element: SVGGraphicsElement;
  readonly args: ParamsOf<"cueO2P">;
  /** Its path with the table of it, and where on it the object is. */
  readonly traveller: Traveller;
  /** The part of the path that belongs to it: positions 0..1, in either order. */
  readonly start: number;
  readonly end: number;
  /** What performers take hold of. */
  readonly label: HitLabel;
  /** The value 0..1 of its rotation handle; undefined for one that has none. */
  readonly turned: number | undefined;
  /** Ends when its cues are read anew or go. */
  readonly scope: Scope;
  /** How much of its own part lies behind it, 0..1: what its label says. */
  readonly share: number;
  /** Puts it on a position of its path. Left out, `by` is a performer on this page. */
  moveTo(position: number, options?: { readonly by?: DoneBy }): void;
  /** Sets the value 0..1 of its rotation handle. */
  turnTo(value: number, by?: DoneBy): void;
  /** Calls back after each move and turn, for code that draws what turns it. */
  onMoved(show: () => void): void;
}

/** A fader that has not moved for so long is at rest, and says its place once more. */
const REST_MS = 50;

const arrivals = makeListeners<[fader: Fader]>("[o2p] What joins a fader failed:");

/** Called for each fader once it stands on its path: drags, rings, groups. */
export const onFader = arrivals.add;

const faders = new WeakMap<Element, Fader>();

export function faderOf(element: Element): Fader | undefined {
  const fader = faders.get(element);
  return fader?.scope.signal.aborted ? undefined : fader;
}

/** The nearest position on the part of the path that belongs to it. */
export function nearestOwn({ start, end }: Fader, position: number): number {
  return Math.min(Math.max(start, end), Math.max(Math.min(start, end), position));
}

/** Makes the element of a `trig:touch` a fader, once for each reading of its cues. */
export function makeFader(element: SVGGraphicsElement, uid: string, astArgs: ArgsOf<"cueO2P">): void {
  const args = lastOfEach(astArgs);
  const plan = faderOf(element) ? null : readPathPlan(args);
  if (!plan) return;
  const scope = scopeOf(element).child();
  const cfg = configure(uid, astArgs, plan.path);
  standOut(element, scope);
  registerAnimation(element, "o2p", cfg, () => {});
  const label = createHitLabel(element, "o2p", uid, {
    anchorMode: "object",
    color: "orange",
    sizeMode: "follow",
    isTouchMode: true,
  });
  const traveller = giveWay(element, { path: plan.path, turn: plan.turn, measure: handTable });
  if (!traveller) {
    console.warn("[o2pCue] Touch mode: path not found:", plan.path);
    forgetSource(cfg.kind, uid);
    return;
  }
  const start = plan.start ?? traveller.drawnAt;
  const moves = makeListeners("[o2p] What turns a fader is not shown:");
  let turned = normalizeHmodeValue(String(args["hmode"] ?? "")) ? 0 : undefined;
  const stage = makeStage(element, cfg, { life: scope });
  stage.note("drag to control");
  const output = makePositionOutput(stage, traveller, { isFader: true });
  let rest: Timer | undefined;
  const tell = (by: DoneBy) => {
    output.tell({ turned, by });
    callOff(rest);
    rest = runAfter(REST_MS, () => scope.signal.aborted || output.tell({ turned, by }));
  };
  const share = () => (plan.end === start ? 0 : (traveller.t - start) / (plan.end - start));
  const stand = (position: number) => {
    traveller.moveTo(position);
    updateHitLabelValue(uid, share());
    moves.tell();
  };
  const place = (): FaderPlace => (turned === undefined ? { t: traveller.t } : { t: traveller.t, p: turned });
  const take = ({ t, p = turned }: FaderPlace) => {
    if (turned !== undefined) turned = p;
    stand(t);
  };
  /** Puts the fader where it begins, and after a lost connection where it is by now: that is no event. */
  const begin = (at: FaderPlace) => {
    take(at);
    output.tell({ turned, by: "nobody" });
  };
  const room = shareFader(element, cfg, scope, (at, by) => {
    if (by === "nobody") begin(at);
    else {
      take(at);
      tell(by);
    }
  });

  let home = start;
  begin(room.lastPlace() ?? { t: start });
  // A cue that follows it may say where it begins, as long as nobody has moved it.
  registerFaderUpdateCallback(uid, (t) => {
    if (scope.signal.aborted) return;
    home = t;
    if (!room.lastPlace()) begin({ t });
  });
  const fader: Fader = {
    uid,
    element,
    args,
    traveller,
    start,
    end: plan.end,
    label,
    scope,
    get turned() {
      return turned;
    },
    get share() {
      return share();
    },
    moveTo(position, { by = "here" } = {}) {
      stand(within01(position));
      tell(by);
      room.tell(place(), by === "here");
    },
    turnTo(value, by = "here") {
      turned = within01(value);
      tell(by);
      room.tell(place(), by === "here");
      moves.tell();
    },
    onMoved: (show) => void moves.add(show),
  };
  scope.add(
    onResetAll((by) => {
      // One word to thirty pages would otherwise become thirty.
      fader.moveTo(home, { by: leadership.isFollower() ? by : "here" });
    }),
  );
  faders.set(element, fader);
  arrivals.tell(fader);
}

/** Shows a fader above its neighbours, like all that a hand can take. */
function standOut(element: SVGGraphicsElement, scope: Scope): void {
  const { style } = element;
  const { opacity, visibility } = style;
  Object.assign(style, { opacity: "1", visibility: "visible" });
  scope.add(() => void Object.assign(style, { opacity, visibility }));
  raise(element);
}

/** The settings of a fader. Performers see it from the beginning, and whoever moves it tells the room. */
function configure(uid: string, astArgs: ArgsOf<"cueO2P">, path: string): AnimCfg {
  return {
    ...readCommonArguments(astArgs.filter(({ type }) => type !== "init")),
    uid,
    kind: "o2p",
    mode: "touch",
    sync: false,
    path,
    label: null,
    valueAt: "path",
    fromCueTrigger: false,
    startsWithScore: false,
    ...newCourse("running"),
    speedMultiplier: 1,
    _start() {},
    _reset() {},
  };
}
