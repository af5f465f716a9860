import { isOscEnabled } from "../../animation/animCfg.ts";
import type { Stage } from "../../animation/stage.ts";
import { sendOSC } from "../../control/oscOutput.ts";
import { type VelocityChannels, velocityChannels } from "../../control/velocity.ts";
import { watchLayout } from "../../core/frame.ts";
import type { Point } from "../../score/paths/piece.ts";
import { svgLocalMatrix } from "../../score/worldCoords.ts";
import { cornerPassed, cornersOf } from "./corners.ts";
import { type Sweep, sweepAround } from "./sweep.ts";
import type { Traveller } from "./traveller.ts";

/** Tells the signal bus and outside software where an object is on its path. */
export interface PositionOutput {
  /**
   * It has moved. `progress` is how much of its run is over, `clock` the run's own time in ms, `turned` the value 0..1
   * of its rotation handle. What is put back to where the room has it is not told outside.
   */
  tell(options?: {
    readonly progress?: number;
    readonly clock?: number;
    readonly turned?: number | undefined;
    readonly isRestored?: boolean;
  }): void;
  /** It has been put elsewhere, and has passed nothing on the way. */
  jumped(): void;
}

/** Milliseconds between two messages, where `osc:` asks for no more. */
const LEAST_MS = 30;

interface Outbox {
  readonly stage: Stage;
  readonly traveller: Traveller;
  readonly isFader: boolean;
  turned: number;
  speed: number;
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
    ...{
      stage,
      traveller,
      isFader,
      turned: 0,
      speed: 0,
      lastSent: Number.NEGATIVE_INFINITY,
      sweep: undefined,
    },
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

  return {
    tell({ progress, clock, turned, isRestored = false } = {}) {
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
      report(progress ?? t, turned === undefined ? channels : { ...channels, p: turned });
      tellCorner(t);
      Object.assign(outbox, { turned: turned ?? 0, speed: speeds.vel });
      if (isRestored) return;
      if (isOscEnabled(cfg)) waiting.add(outbox);
      else send(() => describe(outbox, point));
    },
    jumped() {
      before = null;
    },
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

function describe({ stage: { cfg }, traveller, isFader, turned, speed, sweep }: Outbox, world: Point) {
  const { t, point, table } = traveller;
  const { x, y, width, height } = table.box;
  const across = width > 0 ? (point.x - x) / width : 0.5;
  const down = height > 0 ? (point.y - y) / height : t;
  const swept = sweep ? sweep(world) : { x: 0.5, y: 0.5 };
  const values = [t, across, down, (point.angle + 360) % 360, world.x, world.y, swept.x, swept.y, turned];
  const text = `x:${point.x.toFixed(1)} y:${point.y.toFixed(1)} v:${speed.toFixed(0)}`;
  return { message: messageOf(addressOf(cfg), values), text: isFader ? `t:${t.toFixed(2)} ${text}` : text };
}

function addressOf({ oscAddr, uid }: Stage["cfg"]): string {
  return oscAddr ?? `o2p/${uid}`;
}

function messageOf(addr: string, args: number[]) {
  return { type: "osc_value" as const, addr, args, timestamp: Date.now() };
}
