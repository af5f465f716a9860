/**
 * Parameters that follow live values, and conditions on them: `follow(fader1.t, 90, 2000)`,
 * `map(/pedal/1, 0, 127, 0, 1)`, `mul(follow(a.t), 0.5)`, `if:fader1.t>0.7`.
 */
import type {
  Combination,
  Comparison,
  CueCondition,
  CueValue,
  FuncCallValue,
  LinkCurve,
  LinkValue,
  OscRef,
  SignalRef,
} from "./ast.ts";
import { isNode } from "./nodes.ts";

/** The reference that a binding call stands for; any other value, also a binding without a source, as it is. */
export function maybeConvertLink(value: CueValue): CueValue {
  return (isNode(value, "funcCall") && readLink(value)) || value;
}

/** The condition that an `if:` text stands for, or the text itself. */
export function maybeConvertToCondition(text: string): CueCondition | string {
  return parseCondition(text) ?? text;
}

/** Reads `fader1.t>0.7`, or `fader1.t` alone; null for a text that names no signal. */
export function parseCondition(text: string): CueCondition | null {
  const [, signal, op, threshold] = CONDITION.exec(text) ?? [];
  if (!signal) return null;
  return { signal, op: (op as Comparison | undefined) ?? null, threshold: Number(threshold ?? 0) };
}

/** A path of source, dot and channel, then perhaps a comparison. */
const CONDITION = /^\s*([^\s<>=!.]+\.[^\s<>=!]+)(?:\s*([<>]=?|[=!]=)\s*([+-]?(?:\d+(?:\.\d+)?|\.\d+)))?\s*$/;

export function isCondition(value: unknown): value is CueCondition {
  return typeof value === "object" && value !== null && "signal" in value && "threshold" in value;
}

/** Every reference that a combination reads, those of combinations inside it included. */
export function bindingSources(combination: Combination): (SignalRef | OscRef)[] {
  return combination.terms.flatMap((term) => {
    if (typeof term === "number") return [];
    return term.type === "combine" ? bindingSources(term) : [term];
  });
}

/** What lets a parameter follow a signal. */
export const LINK_CALLS: ReadonlySet<string> = new Set(["follow", "link", "map", "mul", "add"]);

/** How a followed value goes from one end to the other. */
export const LINK_CURVES: readonly LinkCurve[] = ["lin", "exp2", "exp3", "exp4", "log", "sqrt"];

/** An OSC address, or a uid, a dot and a channel. */
export function isSignal(written: string): boolean {
  return written.startsWith("/") || /^[^.]+\../.test(written);
}

/** A call that was to follow a signal and stands for none, such as `follow(fader1)` without a channel. */
export function isBrokenLink(value: unknown): value is Pick<FuncCallValue, "name" | "args"> {
  return (isNode(value, "funcCall") || isNode(value, "func")) && LINK_CALLS.has(value.name);
}

function readLink(call: FuncCallValue): LinkValue | null {
  switch (call.name) {
    case "follow":
    case "link":
      return readReference(call.args, false);
    case "map":
      return readReference(call.args, true);
    case "mul":
    case "add":
      return readCombination(call.name, call.args);
  }
  return null;
}

function readCombination(op: "mul" | "add", args: readonly CueValue[]): Combination | null {
  const terms: (number | LinkValue)[] = [];
  for (const arg of args) {
    const term = isNode(arg, "funcCall") ? readLink(arg) : arg;
    if (typeof term !== "number" && !isLink(term)) return null;
    terms.push(term);
  }
  return terms.length > 0 ? { type: "combine", op, terms } : null;
}

/** Reads source, input window (`map` alone), output range, curve and start value; all but the source may lack. */
function readReference(args: readonly CueValue[], hasWindow: boolean): SignalRef | OscRef | null {
  const [source, ...rest] = args;
  if (typeof source !== "string" || !isSignal(source)) return null;
  const inRange = hasWindow ? takeRange(rest) : undefined;
  const range = takeRange(rest);
  const curve = typeof rest[0] === "string" ? rest.shift() : undefined;
  const start = rest[0];
  const mapping = {
    ...(range && { range }),
    ...(inRange && { inRange }),
    ...(isCurve(curve) && { curve }),
    ...(typeof start === "number" && { default: start }),
  };
  if (source.startsWith("/")) return { type: "oscRef", address: source, ...mapping };
  const dot = source.indexOf(".");
  return { type: "signalRef", source: source.slice(0, dot), channel: source.slice(dot + 1), ...mapping };
}

function takeRange(args: CueValue[]): [number, number] | undefined {
  const [low, high] = args;
  if (typeof low !== "number" || typeof high !== "number") return undefined;
  args.splice(0, 2);
  return [low, high];
}

function isCurve(value: unknown): value is LinkCurve {
  return LINK_CURVES.some((curve) => curve === value);
}

function isLink(value: unknown): value is LinkValue {
  return isNode(value, "signalRef") || isNode(value, "oscRef") || isNode(value, "combine");
}
