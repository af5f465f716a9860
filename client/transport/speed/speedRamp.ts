import { watchFrame } from "../../core/frame.ts";
import { onMessage } from "../../core/room.ts";
import type { Scope } from "../../core/scope.ts";
import { playedSpanOf } from "../../score/worldCoords.ts";
import { onProject, pieceScope } from "../../state/followedProject.ts";
import { referenceWidth } from "../../state/geometry.ts";
import { transport } from "../../state/transport.ts";
import { isCorrection, onRelocate } from "../jumps/relocate.ts";
import { tellRoom } from "../room/tellRoom.ts";
import { rampAt, rampEase, type SpeedRamp, stepOf } from "./rampRules.ts";
import { changeSpeed, heldTempo } from "./speed.ts";

interface RunningRamp extends SpeedRamp {
  /** About how long it takes. */
  readonly seconds: number;
  /** The tempo at which performers played as the ramp began. */
  readonly tempo: number;
  /** What the room was told last. */
  told: number;
}

/** The one ramp under way. A new one takes its place. */
let active: { readonly ramp: RunningRamp; readonly scope: Scope } | null = null;

/** The ramp that others are on: they may meet it a frame earlier, and then this page has their first step as it begins. */
let heard: Pick<SpeedRamp, "start" | "end"> | null = null;

onMessage("set_speed_multiplier", ({ ramp }) => {
  heard = (!active && ramp) || null;
});
onProject("another", () => {
  heard = null;
});

/** Changes the speed within some seconds. */
export function handleSpeedRamp(start: number, end: number, durSec: number, easing?: string | null): void {
  if (![start, end, durSec].every(Number.isFinite) || durSec <= 0) {
    console.warn("[cueSpeed] Invalid ramp params:", { start, end, durSec });
    return;
  }
  const over = { kind: "time", startTime: performance.now(), durationMs: durSec * 1000 } as const;
  begin({ start, end, easing: rampEase(easing), over, seconds: durSec });
}

/** Changes the speed as the playhead goes over the element, and back as it is moved back over it. */
export function handleSpeedRampOverElement(
  start: number,
  end: number,
  element: Element | null,
  easing?: string | null,
): void {
  if (!Number.isFinite(start) || !Number.isFinite(end) || !element) {
    console.warn("[cueSpeed] Invalid edge-ramp params:", { start, end, element });
    return;
  }
  const { from, to } = playedSpanOf(element) ?? { from: 0, to: 0 };
  if (from === to) console.warn("[cueSpeed] dur:edge on an element with no width — instant set instead");
  // On its way through a standstill the playhead would never reach the far edge.
  if (from === to || start * end <= 0) {
    finish(end);
    return;
  }
  const scoreSeconds = ((Math.abs(to - from) / referenceWidth()) * transport.duration) / 1000;
  const seconds = scoreSeconds / Math.abs((start + end) / 2);
  const over = { kind: "stretch", from, to } as const;
  begin({ start, end, easing: rampEase(easing), over, seconds });
}

function begin(planned: SpeedRamp & Pick<RunningRamp, "seconds">): void {
  leave();
  const start = heard?.end === planned.end ? heard.start : planned.start;
  const ramp: RunningRamp = { ...planned, start, tempo: heldTempo(), told: start };
  const scope = pieceScope().child();
  active = { ramp, scope };
  scope.add(watchFrame("speedMarkers", ({ now }) => goOn(ramp, now)));
}

function leave(): void {
  active?.scope.dispose();
  active = null;
}

function goOn(ramp: RunningRamp, now: number): void {
  const { speed: planned, isOver } = rampAt(ramp, now, transport.playheadX);
  const change = heldTempo() / ramp.tempo;
  const speed = planned * change;
  if (isOver) {
    console.log("[cueSpeed] Ramp complete →", speed);
    finish(speed);
    return;
  }
  changeSpeed(speed);
  // The room's own clock has to follow, or it would hold everybody back.
  const step = stepOf(ramp, ramp.seconds, planned) * change;
  if (step === ramp.told || step === 0) return;
  ramp.told = step;
  tell(step, { start: ramp.start, end: ramp.end });
}

function finish(speed: number): void {
  leave();
  changeSpeed(speed);
  tell(speed);
}

function tell(multiplier: number, ramp?: typeof heard): void {
  tellRoom("set_speed_multiplier", { multiplier, ramp, playheadX: transport.playheadX, t: Date.now() });
}

/** A ramp belongs to its stretch of the score: elsewhere the speed of that place holds. */
onRelocate(({ x, cause }) => {
  const over = active?.ramp.over;
  if (!over || isCorrection(cause)) return;
  const isInside = over.kind === "stretch" && (x - over.from) * (x - over.to) <= 0;
  if (!isInside) leave();
});
