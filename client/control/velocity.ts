import { runAfter, type Timer } from "../core/runAfter.ts";
import { publishBetween } from "./publishSignal.ts";

/** The stretch of movement that a speed is measured over: frame times jitter too much to compare two frames. */
export const VEL_WINDOW_MS = 200;

/** A mover that has not asked for its speed for so long stands still. */
export const VEL_IDLE_MS = 120;

interface Sample {
  readonly x: number;
  readonly y: number;
  /** The mover's own clock, in ms. */
  readonly t: number;
  /** Distance from the sample before. */
  readonly d: number;
}

interface Movement {
  samples: Sample[];
  vx: number;
  vy: number;
  /** Whether the last answer had `tvel`. */
  hasSpan: boolean;
  lastCall: number;
  idleTimer: Timer | undefined;
}

/** In the mover's units per second; `tvel` in whole spans (turns, laps) per second. */
export type VelocityChannels = { vel: number; vx: number; vy: number; tvel?: number };

const movements = new WeakMap<object, Movement>();

/**
 * The speed channels of a mover that now stands at x, y, for its own `publish` call. Soon after the last call
 * zeros are published in its name.
 *
 * `holder` is the record that owns the movement; `span` is how many units make one turn or lap, 0 for a mover
 * that has none; `clock` is the moment for which the position was computed.
 */
export function velocityChannels(
  sourceType: string,
  uid: string,
  holder: object,
  x: number,
  y: number,
  span = 0,
  clock = performance.now(),
): VelocityChannels {
  const movement = movementOf(holder);
  addSample(movement, x, y, clock);

  const { samples } = movement;
  const oldest = samples[0]!;
  const newest = samples[samples.length - 1]!;
  const seconds = (newest.t - oldest.t) / 1000;
  let vel = 0;
  if (seconds > 0) {
    let length = 0;
    for (let i = 1; i < samples.length; i++) length += samples[i]!.d;
    vel = length / seconds;
    movement.vx = (newest.x - oldest.x) / seconds;
    movement.vy = (newest.y - oldest.y) / seconds;
  }
  const channels: VelocityChannels = { vel, vx: movement.vx, vy: movement.vy };
  if (span > 0) channels.tvel = vel / span;

  movement.hasSpan = span > 0;
  movement.lastCall = performance.now();
  movement.idleTimer ??= runAfter(VEL_IDLE_MS, () => restWhenIdle(movement, sourceType, uid));
  return channels;
}

/** It was put aside by so much, as from the end of its path to the beginning: it has not travelled that distance. */
export function leapBy(holder: object, dx: number, dy: number): void {
  const movement = movements.get(holder);
  if (movement)
    movement.samples = movement.samples.map((sample) => ({ ...sample, x: sample.x + dx, y: sample.y + dy }));
}

function movementOf(holder: object): Movement {
  let movement = movements.get(holder);
  if (!movement) {
    movement = { samples: [], vx: 0, vy: 0, hasSpan: false, lastCall: 0, idleTimer: undefined };
    movements.set(holder, movement);
  }
  return movement;
}

function addSample({ samples }: Movement, x: number, y: number, t: number): void {
  const last = samples.at(-1);
  if (last && t <= last.t) return;
  samples.push({ x, y, t, d: last ? Math.hypot(x - last.x, y - last.y) : 0 });
  while (samples.length > 2 && t - samples[1]!.t >= VEL_WINDOW_MS) samples.shift();
}

/** One timer follows a mover through all its frames: it looks when the last call was, and waits on. */
function restWhenIdle(movement: Movement, sourceType: string, uid: string): void {
  const left = movement.lastCall + VEL_IDLE_MS - performance.now();
  if (left > 0) {
    movement.idleTimer = runAfter(left, () => restWhenIdle(movement, sourceType, uid));
    return;
  }
  movement.idleTimer = undefined;
  movement.samples = [];
  movement.vx = 0;
  movement.vy = 0;
  publishBetween(
    sourceType,
    uid,
    movement.hasSpan ? { vel: 0, vx: 0, vy: 0, tvel: 0 } : { vel: 0, vx: 0, vy: 0 },
  );
}
