import { seededRandom, seedOf } from "../../../common/seededRandom.ts";
import { startListRun } from "../../animation/lists/listRun.ts";
import { onResetAll } from "../../animation/resets.ts";
import { type Run, takeTo } from "../../animation/run.ts";
import type { Stage } from "../../animation/stage.ts";
import { ensureMover, moverHolderOf } from "../../animation/wrappers.ts";
import { getEasing } from "../../control/easing.ts";
import { velocityChannels } from "../../control/velocity.ts";
import { onMeasuring, onScanned } from "../../engine/scanHooks.ts";
import type { CueValue, ParamsOf } from "../../parser/ast.ts";
import { lastOfEach } from "../../parser/cueParameter.ts";
import { evalMaybeRandom, isRandomised } from "../../parser/randomValues.ts";
import { drawnBoxOf } from "../../score/boxes/boxOf.ts";
import { drawnMatrix } from "../../score/boxes/drawnMatrix.ts";
import { screenMatrix } from "../../score/svgCoords.ts";
import { onProject } from "../../state/projectLife.ts";
import { type JourneyMode, type Leg, legForT, nextLeg } from "./journey.ts";
import { chooseByLeg } from "./legChoices.ts";
import { lookAhead } from "./sights.ts";
import {
  type Home,
  isScattered,
  lookAtWaypoints,
  middleOf,
  type Point,
  placesOfWaypoints,
  waypointsIn,
} from "./waypoints.ts";

const HOME: Point = { x: 0, y: 0 };
/** The least time between two messages of the stream, where `osc:` names none, in ms. */
const USUAL_STREAM_MS = 30;

/** How far each element is from home, in the units of what holds its mover. */
const offsets = new WeakMap<Element, Point>();

/**
 * By uid, how often it has been scattered. Each time leads it to other places, which are the same on all screens: one that
 * has not been there from the beginning hears which time it is.
 */
const scatterings = new Map<string, number>();

/** Where elements begin their journeys, found before a scan lets anything move. */
const homes = new Map<Element, Home | null>();

export function moveTo(element: SVGGraphicsElement, offset: Point): void {
  offsets.set(element, offset);
  ensureMover(element).style.translate = `${offset.x}px ${offset.y}px`;
}

/** Takes the element from home to waypoint after waypoint. Where these are is measured once, at the start. */
export function travel(
  stage: Stage,
  mode: JourneyMode,
  to: readonly CueValue[],
  args: ParamsOf<"cueTrans">,
): Run | null {
  const { element, cfg, resumeAt } = stage;
  const home = homes.get(element) ?? findHome(element);
  let round = isScattered(to) ? (scatterings.get(cfg.uid) ?? 0) + 1 : undefined;
  const findWaypoints = () => {
    if (round !== undefined) scatterings.set(cfg.uid, round);
    return home ? placesOfWaypoints(home, to, seededRandom(seedOf(`${cfg.uid} ${round}`))) : [];
  };
  let waypoints = findWaypoints();
  if (!home || waypoints.length === 0) {
    moveTo(element, HOME);
    return null;
  }
  const count = waypoints.length;
  const secondsTo = chooseByLeg(args["dur"], { read: readSeconds, usual: 1 });
  const easeTo = chooseByLeg(args["ease"], { read: readEase, usual: "easeInOutQuad", keepsLast: true });
  const restAt = chooseByLeg(args["hold"], { read: readRest, usual: 0, keepsLast: true });
  const placeOf = (index: number) => waypoints[index] ?? HOME;
  let tell = makeReports(stage, home, waypoints);

  let leg: Leg | null = null;
  let at = HOME;
  const stepOn = (next: Leg, from: Point) => {
    leg = next;
    const target = placeOf(next.index);
    const easing = getEasing(easeTo(next.index));
    const length = Math.hypot(target.x - from.x, target.y - from.y);
    return {
      seconds: secondsTo(next.index),
      hold: restAt(next.index),
      move(progress: number) {
        const share = easing(progress);
        at = { x: from.x + (target.x - from.x) * share, y: from.y + (target.y - from.y) * share };
        moveTo(element, at);
        tell.progress(next, progress, at, length * count);
      },
      arrive: () => tell.arrival(next.index),
    };
  };
  const run = startListRun({
    restsAside: true,
    next() {
      const next = nextLeg(leg, mode, count);
      return next && stepOn(next, at);
    },
    phase: (progress) => (leg ? leg.from + (leg.to - leg.from) * progress : 0),
    direction: () => leg?.direction ?? 1,
    counts: () => ({ round }),
    seek(phase, direction, counts) {
      if (round !== undefined && counts.round !== undefined && counts.round !== round) {
        round = counts.round;
        waypoints = findWaypoints();
        tell = makeReports(stage, home, waypoints);
      }
      const found = legForT(phase, direction, mode, count);
      const start = Math.round(found.leg.from * count) - 1;
      return { step: stepOn(found.leg, placeOf(start)), progress: found.progress };
    },
  });
  if (resumeAt) takeTo(run, resumeAt);
  return run;
}

/**
 * The numbers by which `to:` brings the element's middle to a place on the screen. They count in its own units: for a
 * shape that was moved or scaled in the drawing program, they are not those of the drawing.
 */
export function pointLeadingTo(element: SVGGraphicsElement, place: DOMPointInit): Point | null {
  const home = findHome(element);
  const toWindow = screenMatrix(moverHolderOf(element));
  if (!home || !toWindow) return null;
  const goal = DOMPoint.fromPoint(place).matrixTransform(toWindow.inverse());
  // To a pixel: the text is read by people.
  const digits = Math.max(0, Math.ceil(Math.log10(Math.hypot(toWindow.a, toWindow.b))));
  const round = (value: number) => Number(value.toFixed(digits));
  return { x: round(home.own.x + goal.x - home.place.x), y: round(home.own.y + goal.y - home.place.y) };
}

function findHome(element: SVGGraphicsElement): Home | null {
  const holder = moverHolderOf(element);
  const toScreen = holder instanceof SVGGraphicsElement ? drawnMatrix(holder) : null;
  const middle = toScreen && middleOf(element, toScreen);
  if (!middle) return null;
  const { x, y } = offsets.get(element) ?? HOME;
  const box = drawnBoxOf(element);
  const own = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  return { element, own, place: { x: middle.x - x, y: middle.y - y }, toScreen };
}

/** Tells the signal bus and outside software where the element is, and of each arrival. */
function makeReports({ cfg, report, send }: Stage, { own }: Home, waypoints: readonly Point[]) {
  const spanOf = (side: "x" | "y") => {
    const places = [0, ...waypoints.map((waypoint) => waypoint[side])];
    const [low, high] = [Math.min(...places), Math.max(...places)];
    return (place: number) => (high > low ? (place - low) / (high - low) : 0);
  };
  const [across, down] = [spanOf("x"), spanOf("y")];
  const addr = cfg.oscAddr ?? `trans/${cfg.uid}`;
  const interval = cfg.osc > 1 ? cfg.osc : USUAL_STREAM_MS;
  let lastSent = Number.NEGATIVE_INFINITY;
  return {
    progress({ index, from, to }: Leg, legT: number, { x, y }: Point, span: number) {
      const t = from + (to - from) * legT;
      const velocity = velocityChannels(cfg.kind, cfg.uid, cfg, x, y, span);
      report(t, { t, legT, x: across(x), y: down(y), ...velocity });
      const now = performance.now();
      if (now - lastSent < interval) return;
      lastSent = now;
      const values = [t, legT, own.x + x, own.y + y, index];
      send(() => ({ message: messageOf(addr, values), text: `t:${t.toFixed(2)}` }));
    },
    arrival(index: number) {
      send(() => ({ message: messageOf(`${addr}/waypoint`, [index]), text: `waypoint:${index}` }), {
        immediate: true,
      });
    },
  };
}

function messageOf(addr: string, args: number[]) {
  return { type: "osc_value" as const, addr, args, timestamp: Date.now() };
}

function readSeconds(written: CueValue): number | undefined {
  const seconds = Number(evalMaybeRandom(written));
  return seconds > 0 && Number.isFinite(seconds) ? seconds : undefined;
}

function readRest(written: CueValue): number | undefined {
  const seconds = Number(evalMaybeRandom(written));
  return seconds >= 0 && Number.isFinite(seconds) ? seconds : undefined;
}

/** `in(1.05)` is an ease as it stands, `rand([…])` draws one. */
function readEase(written: CueValue): CueValue {
  return isRandomised(written) ? evalMaybeRandom(written) : written;
}

onMeasuring((found) => {
  for (const { element, cue } of found) {
    if (cue.type !== "cueTrans" || !(element instanceof SVGGraphicsElement)) continue;
    lookAtWaypoints(element, waypointsIn(lastOfEach(cue.args)["to"]));
    lookAhead(element);
    homes.set(element, findHome(element));
  }
});
onScanned(() => homes.clear());
onResetAll(() => scatterings.clear());
onProject("opening", () => scatterings.clear());
