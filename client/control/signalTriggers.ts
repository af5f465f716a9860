import { parseCondition } from "../parser/signalReferences.ts";
import { scopeOf } from "../state/cueScope.ts";
import { transport } from "../state/transport.ts";
import { evaluateCondition, meets } from "./conditions.ts";
import { followNumber } from "./paramBus.ts";

export interface SignalTriggerOptions {
  /** The element of the cue: the trigger goes with it. */
  readonly key: Element;
  /** The cue's text, which tells the cues of one element apart. */
  readonly cue: string;
  /** Fire at the first time only, also when the cue is read again. */
  readonly once?: boolean;
}

/** Texts of the cues that were to fire once, and have. */
const spent = new WeakMap<Element, Set<string>>();

/** True for a condition with a comparison; a path alone, a trigger word and a uid are none. */
export function isSignalTrig(trig: unknown): trig is string {
  return typeof trig === "string" && !!parseCondition(trig)?.op;
}

/**
 * Fires a cue when a signal passes a threshold, as in `trig:fader1.t>0.7`: each time the condition becomes true.
 * One that holds already, or does so when its signal is restored, must first end.
 */
export function registerSignalTrigger(
  text: string,
  fire: () => void,
  { key, cue, once = false }: SignalTriggerOptions,
): void {
  const condition = parseCondition(text);
  if (!condition || spent.get(key)?.has(cue)) return;
  let wasMet = evaluateCondition(condition);
  const end = followNumber(condition.signal, (value, { isRestored }) => {
    const isMet = meets(value, condition);
    // While a project opens, everything takes its place.
    const rises = isMet && !wasMet && !isRestored && !transport.suppressCueTriggers;
    wasMet = isMet;
    if (!rises) return;
    if (once) {
      spent.set(key, (spent.get(key) ?? new Set()).add(cue));
      end();
    }
    fire();
  });
  scopeOf(key).add(end);
}
