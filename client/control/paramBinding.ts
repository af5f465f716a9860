/*
 * Turns a cue's parameter into a start value and, for a connection, a stream of mapped updates.
 * bindParam first ends what the same owner had bound, then connect picks the way for an OSC
 * reference, a signal, a combination or a plain value. The three connections read what the bus
 * holds now, follow their paths for later writes, and pass results to the caller's handler behind
 * a guard against errors. Loading the module also puts these functions on the page for scripts.
 */
import { publish, publishState } from "../core/pageGlobals.ts";
import type { Combination, OscRef, SignalRef } from "../parser/ast.ts";
import { BindingPresets, getPreset } from "./bindingPresets.ts";
import { describeCombination, foldSignals } from "./combination.ts";
import { applyCurve, mapRange } from "./curves.ts";
import { ownBinding, ownedBindingCount, releaseAllBindings, releaseBinding } from "./ownedBindings.ts";
import { followNumber, get, pathOf, readNumber } from "./paramBus.ts";
import { publishSignal } from "./publishSignal.ts";
import { VEL_IDLE_MS, VEL_WINDOW_MS, velocityChannels } from "./velocity.ts";

/**
 * publishSignal leaves here under the name publish, which inside this module means the function
 * from pageGlobals.ts.
 */
export {
  applyCurve,
  BindingPresets,
  getPreset,
  mapRange,
  ownedBindingCount,
  publishSignal as publish,
  releaseAllBindings,
  releaseBinding,
  VEL_IDLE_MS,
  VEL_WINDOW_MS,
  velocityChannels,
};

export interface BindingOptions {
  /** Range of the parameter, for a reference that names none. */
  readonly min?: number;
  /**
   * Leave the key out when there is no limit: bindSignal looks for the keys themselves, so even
   * `max: undefined` counts as naming a range, which then ends at 1.
   */
  readonly max?: number;
  /** The value until the source has one. */
  readonly default?: number;
  /** Share of the value before that stays in each new one: 0 (off) to 0.99. */
  readonly smoothing?: number;
  /**
   * Used when the reference names no curve. A combination reports it in its binding but does not
   * bend its result with it.
   */
  readonly curve?: string;
  /** "kind:uid:parameter": a binding takes the place of the one before it under the same key. */
  readonly owner?: string;
}

/**
 * raw is the number before mapping, and 0 when a source has been forgotten. The first call of a
 * combination passes its folded value as both.
 */
export type UpdateHandler = (mapped: number, raw: number) => void;

export interface LiveBinding {
  /** The value to start from. */
  readonly value: number;
  /** False for a plain value, which never calls back. */
  readonly isBinding: boolean;
  /**
   * For a combination this is a description of it, not a path to look up on the bus.
   */
  readonly path?: string;
  readonly curve?: string;
  readonly unbind: () => void;
}

let isDebugging = false;

/**
 * Reads a cue's parameter, a plain value or a connection. A connection calls back with each new value until
 * `unbind`, and at once when a signal's source has spoken already.
 */
export function bindParam(
  value: unknown,
  onUpdate: UpdateHandler,
  options: BindingOptions = {},
): LiveBinding {
  const { owner } = options;
  // Comes before connecting, so that the old binding also ends when the new value is a plain one.
  if (owner) releaseBinding(owner);
  const binding = connect(value, onUpdate, options);
  if (!owner || !binding.isBinding) return binding;
  return { ...binding, unbind: ownBinding(owner, binding.unbind) };
}

/** True for everything that follows signals of the bus: a reference or a combination of several. */
export function isSignalRef(value: unknown): value is SignalRef | Combination {
  const type = typeOf(value);
  return type === "signalRef" || type === "combine";
}

export { isSignalRef as isBindable };

export function isOscRef(value: unknown): value is OscRef {
  return typeOf(value) === "oscRef";
}

function connect(value: unknown, onUpdate: UpdateHandler, options: BindingOptions): LiveBinding {
  if (isOscRef(value)) return bindOsc(value, onUpdate, options);
  if (!isSignalRef(value)) return { value: plainNumber(value, options), isBinding: false, unbind() {} };
  return value.type === "combine"
    ? bindCombination(value, onUpdate, options)
    : bindSignal(value, onUpdate, options);
}

function bindSignal(ref: SignalRef, onUpdate: UpdateHandler, options: BindingOptions): LiveBinding {
  const path = pathOf(ref);
  const curve = ref.curve ?? options.curve ?? "lin";
  const [inMin, inMax] = ref.inRange ?? [0, 1];
  const [outMin, outMax] = ref.range ?? [options.min ?? 0, options.max ?? 1];
  // Speeds and angles keep their scale where neither the score nor the cue names a range.
  const keepsScale =
    !ref.range && !ref.inRange && !("min" in options) && !("max" in options) && curve === "lin";
  const map = (raw: number) => (keepsScale ? raw : mapRange(raw, inMin, inMax, outMin, outMax, curve));

  const existing = readNumber(path);
  let current = existing === undefined ? undefined : map(existing);
  // Falls back to the low end of the output, which is the larger number in a range that runs down,
  // such as [120, 1].
  const unsaid = options.default ?? outMin;
  const value = current ?? unsaid;

  const { smoothing = 0 } = options;
  const update = guarded(onUpdate, "[bindParam] Update handler error:");
  const hear = (raw: number) => {
    const mapped = map(raw);
    // With smoothing 0.8, a step from 10 to a mapped 20 gives 10 × 0.8 + 20 × 0.2 = 12. The first
    // value after silence is taken whole, as there is nothing to blend it with.
    current =
      smoothing > 0 && current !== undefined ? current * smoothing + mapped * (1 - smoothing) : mapped;
    update(current, raw);
  };
  const unbind = followNumber(path, hear, () => {
    // Without this the next value would be blended with one from before the silence.
    current = undefined;
    update(unsaid, 0);
  });
  // Subscribing reports later writes only, so the value already there is passed on here. This
  // happens before bindParam returns: the handler can't use the returned binding yet.
  if (existing !== undefined) {
    if (isDebugging) console.log(`[bindParam] Applying existing value for ${path}`, value);
    guarded(onUpdate, "[bindParam] Initial update handler error:")(value, existing);
  }
  return { value, isBinding: true, path, curve, unbind };
}

function bindOsc(ref: OscRef, onUpdate: UpdateHandler, options: BindingOptions): LiveBinding {
  const path = pathOf(ref);
  const { range } = ref;
  const [inMin, inMax] = ref.inRange ?? [0, 1];
  // The parameter's min and max play no part here. Without a range the raw number goes through
  // unmapped and unlimited.
  const map = (raw: number) =>
    range ? mapRange(raw, inMin, inMax, range[0], range[1], ref.curve ?? options.curve) : raw;

  const existing = readNumber(path);
  const value = existing === undefined ? (ref.default ?? options.default ?? range?.[0] ?? 0) : map(existing);
  const update = guarded(onUpdate, "[bindParam] OSC update error:");
  if (existing !== undefined) update(value, existing);
  return { value, isBinding: true, path, unbind: followNumber(path, (raw) => update(map(raw), raw)) };
}

function bindCombination(
  combination: Combination,
  onUpdate: UpdateHandler,
  options: BindingOptions,
): LiveBinding {
  const signals = foldSignals(combination, options.min ?? 0, options.max ?? 1);
  // Fixed at the moment of binding; the handlers below read signals.value anew, after each update.
  const { value } = signals;
  const update = guarded(onUpdate, "[bindParam] combine handler error:");
  const ends = signals.paths.map((path) =>
    followNumber(
      path,
      (raw) => {
        signals.update(path, raw);
        update(signals.value, raw);
      },
      () => {
        // undefined marks the signal as silent, so the fold leaves it out again instead of
        // counting it as 0.
        signals.update(path, undefined);
        update(signals.value, 0);
      },
    ),
  );
  // Any stored value sets off the first call, even a text that followNumber would pass over.
  if (signals.paths.some((path) => get(path) !== undefined)) {
    guarded(onUpdate, "[bindParam] combine initial error:")(value, value);
  }
  return {
    value,
    isBinding: true,
    path: describeCombination(combination),
    curve: options.curve ?? "lin",
    unbind: () => {
      for (const end of ends) end();
    },
  };
}

/** A text counts as the number it begins with. */
function plainNumber(value: unknown, options: BindingOptions): number {
  // Returned as written: a number outside min and max is not pulled in.
  if (typeof value === "number") return value;
  const written = typeof value === "string" ? Number.parseFloat(value) : Number.NaN;
  return Number.isFinite(written) ? written : (options.default ?? options.min ?? 0);
}

/**
 * The first call runs outside the bus, which catches errors of its followers itself. If the
 * handler threw there unguarded, bindParam would fail with the path already followed and nobody
 * holding the function that ends it.
 */
function guarded(onUpdate: UpdateHandler, complaint: string): UpdateHandler {
  return (mapped, raw) => {
    try {
      onUpdate(mapped, raw);
    } catch (error) {
      console.error(complaint, error);
    }
  };
}

function typeOf(value: unknown): unknown {
  // The checks before `in` are needed, since it throws on null and on plain values such as a
  // number.
  return typeof value === "object" && value !== null && "type" in value ? value.type : undefined;
}

publish({
  velmoraBinding: {
    bindParam,
    releaseBinding,
    releaseAllBindings,
    ownedBindingCount,
    publish: publishSignal,
    velocityChannels,
    isSignalRef,
    isOscRef,
    mapRange,
    applyCurve,
    BindingPresets,
    getPreset,
  },
});
publishState({
  VELMORA_BINDING_DEBUG: {
    get: () => isDebugging,
    set: (on: boolean) => {
      isDebugging = on;
    },
  },
});
