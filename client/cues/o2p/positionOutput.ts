import { within01 } from "../../../common/within01.ts";
import { isOscEnabled } from "../../animation/animCfg.ts";
import type { Stage } from "../../animation/stage.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { restoreSignal } from "../../control/publishSignal.ts";
import { leapBy, type VelocityChannels, velocityChannels } from "../../control/velocity.ts";
import { watchLayout } from "../../core/frame.ts";
import type { DoneBy } from "../../core/happening.ts";
import type { Point } from "../../score/paths/piece.ts";
import { svgLocalMatrix } from "../../score/worldCoords.ts";
import { cornerPassed, cornersOf } from "./corners.ts";
import { type Sweep, sweepAround } from "./sweep.ts";
import type { Traveller } from "./traveller.ts";

/** Tells the signal bus and outside software where an object is on its path. */
export interface PositionOutput {
  /** It has moved: `progress` is the share of its run, `clock` the run's time in ms, `turned` its rotation handle's 0..1. */
  tell(options?: {
    readonly progress?: number;
    readonly clock?: number;
    readonly turned?: number | undefined;
    /** Left out, everybody. */
    readonly by?: DoneBy;
  }): void;
  /** It has been put elsewhere, and has passed nothing on the way. */
  jumped(from: Point): void;
  /** A new lap begins at the other end of the path. */
  leapt(from: Point, to: Point): void;
}

/** Milliseconds between two messages, where `osc:` asks for no more. */
const LEAST_MS = 30;

interface Outbox {
  readonly stage: Stage;
  readonly traveller: Traveller;
  readonly isFader: boolean;
  turned: number;
  speed: number;
  isOwn: boolean;
  lastSent: number;
  /** Made with its first message. */
  sweep: Sweep | null | undefined;
}

/** Those that have moved since their last message. The last place of all is always told. */
const waiting = new Set<Outbox>();

export function makePositionOutput(
  stage: Stage,
  traveller: Traveller,
  { isFader = false }: { readonly isFader?: boolean } = {},
): PositionOutput {
  const { cfg, report, send } = stage;
  const { table, path } = traveller;
  const { box, length } = table;
  const outbox: Outbox = {
    stage,
    traveller,
    isFader,
    turned: 0,
    speed: 0,
    isOwn: false,
    lastSent: Number.NEGATIVE_INFINITY,
    sweep: undefined,
  };
  const corners = isFader ? null : cornersOf(path.getAttribute("d") ?? "");
  let before: number | null = null;
  let lastPassed: string | null = null;

  const tellCorner = (t: number) => {
    const passed = corners && before !== null ? cornerPassed(before, t, corners) : null;
    if (passed !== null) {
      // The first corner lies on both ends of the path.
      const key = `${passed} ${t >= before! === Math.abs(t - before!) <= 0.5}`;
      if (key !== lastPassed) sendOSC(messageOf(`${addressOf(cfg)}/vertex`, [passed]), { immediate: true });
      lastPassed = key;
    }
    before = t;
  };

  const leap = (from: Point, to: Point) => leapBy(cfg, to.x - from.x, to.y - from.y);

  return {
    tell({ progress, clock, turned, by = "everybody" } = {}) {
      const { t, point } = traveller;
      const speeds: VelocityChannels = velocityChannels(
        cfg.kind,
        cfg.uid,
        cfg,
        point.x,
        point.y,
        length,
        clock,
      );
      const x = box.width > 0 ? (point.x - box.x) / box.width : 0;
      const y = box.height > 0 ? (point.y - box.y) / box.height : 0;
      const channels = { t, x, y, angle: point.angle, ...speeds };
      const told = turned === undefined ? channels : { ...channels, p: turned };
      if (by === "nobody") {
        before = t;
        restoreSignal(cfg.kind, cfg.uid, told);
        return;
      }
      report(progress ?? t, told);
      tellCorner(t);
      Object.assign(outbox, { turned: turned ?? 0, speed: speeds.vel, isOwn: by === "here" });
      if (by === "elsewhere") return;
      if (isOscEnabled(cfg)) waiting.add(outbox);
      else send(() => describe(outbox, point));
    },
    jumped(from) {
      before = null;
      leap(from, traveller.point);
    },
    leapt: leap,
  };
}

watchLayout(({ now }) => {
  const sent = [...waiting].flatMap((outbox) => {
    const { stage, traveller } = outbox;
    if (now - outbox.lastSent < Math.max(LEAST_MS, stage.cfg.osc)) return [];
    const toDrawing = svgLocalMatrix(traveller.path);
    if (outbox.sweep === undefined) outbox.sweep = toDrawing && sweepAround(traveller, toDrawing);
    const world = DOMPoint.fromPoint(traveller.point).matrixTransform(toDrawing ?? undefined);
    return [{ outbox, world }];
  });
  if (sent.length === 0) return undefined;
  return () => {
    for (const { outbox, world } of sent) {
      waiting.delete(outbox);
      outbox.lastSent = now;
      outbox.stage.send(() => describe(outbox, world));
    }
  };
});

function describe(outbox: Outbox, world: Point) {
  const { stage, traveller, isFader, turned, speed, sweep, isOwn } = outbox;
  const { point, table } = traveller;
  // An ease may lead beyond the ends of the path, where the object does not go.
  const t = within01(traveller.t);
  const { x, y, width, height } = table.box;
  const across = width > 0 ? (point.x - x) / width : 0.5;
  const down = height > 0 ? (point.y - y) / height : t;
  const swept = sweep ? sweep(world) : { x: 0.5, y: 0.5 };
  const values = [t, across, down, (point.angle + 360) % 360, world.x, world.y, swept.x, swept.y, turned];
  const text = `x:${point.x.toFixed(1)} y:${point.y.toFixed(1)} v:${speed.toFixed(0)}`;
  const message = { ...messageOf(addressOf(stage.cfg), values), ...(isOwn && { own: true }) };
  return { message, text: isFader ? `t:${t.toFixed(2)} ${text}` : text };
}

function addressOf({ oscAddr, uid }: Stage["cfg"]): string {
  return oscAddr ?? `o2p/${uid}`;
}

function messageOf(addr: string, args: number[]) {
  return { type: "osc_value" as const, addr, args, timestamp: Date.now() };
}
