import { parseCondition } from "../parser/signalReferences.ts";
import { evaluateCondition, meets } from "./conditions.ts";
import { clearWithDrawing } from "./drawingCleanup.ts";
import { followNumber } from "./paramBus.ts";

/** A cue that fires when a signal passes a threshold, as in `trig:fader1.t>0.7`. */
interface SignalTrigger {
  hasFired: boolean;
  end: () => void;
}

export interface SignalTriggerOptions {
  readonly key: Element;
  /** The cue's text. It tells the cues of one element apart, and a fresh scan replaces the same cue. */
  readonly cue: string;
  /** Fire at the first time only, fresh scans included. */
  readonly once?: boolean;
}

const triggers = new Map<Element, Map<string, SignalTrigger>>();
const joinDrawing = clearWithDrawing(() => {
  for (const element of triggers.keys()) dropSignalTrigger(element);
});

/** True for a condition with a comparison; a path alone, a trigger word and a uid are none. */
export function isSignalTrig(trig: unknown): trig is string {
  return typeof trig === "string" && !!parseCondition(trig)?.op;
}

/** Calls `fire` each time the condition becomes true. One that holds already must first end. */
export function registerSignalTrigger(
  text: string,
  fire: () => void,
  { key, cue, once = false }: SignalTriggerOptions,
): void {
  const condition = parseCondition(text);
  if (!condition) return;
  joinDrawing();
  const ofElement = triggers.get(key) ?? new Map<string, SignalTrigger>();
  triggers.set(key, ofElement);
  const before = ofElement.get(cue);
  before?.end();

  const trigger: SignalTrigger = { hasFired: before?.hasFired ?? false, end: () => {} };
  ofElement.set(cue, trigger);
  if (once && trigger.hasFired) return;
  let wasMet = evaluateCondition(condition);
  trigger.end = followNumber(condition.signal, (value) => {
    const isMet = meets(value, condition);
    const rises = isMet && !wasMet;
    wasMet = isMet;
    if (!rises) return;
    // A page that was closed takes its triggers with it.
    if (!key.isConnected) {
      dropSignalTrigger(key);
      return;
    }
    trigger.hasFired = true;
    if (once) trigger.end();
    fire();
  });
}

/** Ends and forgets every signal trigger of an element. */
export function dropSignalTrigger(key: Element): void {
  for (const trigger of triggers.get(key)?.values() ?? []) trigger.end();
  triggers.delete(key);
}
