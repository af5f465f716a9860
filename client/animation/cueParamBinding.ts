import { releaseBinding } from "../control/ownedBindings.ts";
import { bindParam, isOscRef, isSignalRef } from "../control/paramBinding.ts";

export interface SpeedOptions {
  readonly kind: string;
  /** Seconds that the animation takes at speed 1. */
  readonly baseDur: number;
  /** What a signal may bring the duration to, in seconds. */
  readonly minDur: number;
  readonly maxDur: number;
  /** Speeds at the two ends of a signal whose reference names no range. */
  readonly minSpeed?: number;
  readonly maxSpeed?: number;
  /** The middle of the signal stops the motion, its ends run it at full speed backwards and forwards. */
  readonly bipolar?: boolean;
}

export interface CueBinding {
  readonly unbind: () => void;
}

/**
 * Lets an animation's `speedMultiplier` follow the signal that its `dur` names; with a plain `dur` it is 1.
 *
 * The speed runs evenly between those of the two durations. Were it the duration, a fader from 120 s down to
 * 2 s would do nearly all of its work in the last tenth.
 */
export function setupSpeedBinding(
  animation: { readonly uid: string; speedMultiplier?: number },
  dur: unknown,
  options: SpeedOptions,
): CueBinding {
  const owner = `${options.kind}:${animation.uid}:dur`;
  if (!isSignalRef(dur) && !isOscRef(dur)) {
    releaseBinding(owner);
    animation.speedMultiplier = 1;
    return { unbind() {} };
  }

  const { minDur, maxDur, minSpeed = 1, maxSpeed = Number.POSITIVE_INFINITY, bipolar } = options;
  const baseDur = options.baseDur > 0 ? options.baseDur : minDur;
  const speedFor = (seconds: number) => baseDur / Math.min(maxDur, Math.max(minDur, seconds));
  const drive = (speed: number) => {
    animation.speedMultiplier = speed;
  };
  if (dur.type === "combine") {
    drive(1);
    return bindParam(dur, (seconds) => drive(speedFor(seconds)), { min: minDur, max: maxDur, owner });
  }

  const [first, last] = dur.range ?? [baseDur / minSpeed, baseDur / maxSpeed];
  const low = speedFor(first);
  const high = speedFor(last);
  const full = Math.max(low, high);
  const range: [number, number] = bipolar ? [-full, full] : [low, high];
  const silent = dur.default === undefined ? (bipolar ? 0 : low) : speedFor(dur.default);
  const binding = bindParam({ ...dur, range, default: silent }, drive, { default: silent, owner });
  drive(binding.value);
  return binding;
}

/** Keeps one field of an animation's configuration at the value that a parameter follows. */
export function setupParamBinding<Field extends string>(
  animation: { readonly uid: string; readonly kind: string } & { [K in Field]?: number },
  field: Field,
  value: unknown,
  options: { readonly min: number; readonly max: number; readonly default?: number },
): CueBinding {
  const keep = (current: number) => void Object.assign(animation, { [field]: current });
  const owner = `${animation.kind}:${animation.uid}:${field}`;
  const binding = bindParam(value, keep, { ...options, owner });
  keep(binding.value);
  return binding;
}
