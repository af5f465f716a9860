import { onProject } from "../state/projectLife.ts";
import type { SignalMeta } from "./paramBus.ts";

/** A running cue that takes control values from outside. */
export interface ControlTarget {
  setParam(param: string, value: unknown, meta: SignalMeta): void;
}

const targets = new Map<string, ControlTarget>();
onProject("opening", () => targets.clear());

/** Makes a running cue reachable under its uid, in place of the run before it. */
export function register(uid: string, target: ControlTarget): void {
  targets.set(uid, target);
}

export function get(uid: string): ControlTarget | undefined {
  return targets.get(uid);
}

export function setParam(uid: string, param: string, value: unknown, meta: SignalMeta): void {
  targets.get(uid)?.setParam(param, value, meta);
}

/** A sequence slowed down further would never reach its next step. */
const SLOWEST_SEQUENCE = 0.01;

/** Degrees a second, faster than any eye. Much larger angles would have no digits left for a turn. */
const FASTEST = 36_000;

interface Rotation {
  readonly mode?: string;
  /** Seconds for a turn, or for a step of a sequence. */
  readonly dur?: number;
  speedMultiplier?: number;
  tunedAt?: number;
}

/** A rotation takes "rotspeed", in degrees per second: a continuous one stands still at 0 and turns backwards below. */
export function createRotateTarget(rotation: Rotation): ControlTarget {
  return {
    setParam(param, value) {
      const degrees = Number.parseFloat(String(value));
      if (param !== "rotspeed" || Number.isNaN(degrees)) return;
      const speed = (Math.min(FASTEST, Math.max(-FASTEST, degrees)) / 360) * (rotation.dur || 1);
      rotation.tunedAt = performance.now();
      rotation.speedMultiplier = rotation.mode === "continuous" ? speed : Math.max(SLOWEST_SEQUENCE, speed);
    },
  };
}
