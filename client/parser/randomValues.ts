/** Values that are drawn anew each time a cue uses them: `rand(0.5, 2)`, `irand(1, 6)`, `rand([a, b, c])`. */
import type { CueValue, FuncCallValue } from "./ast.ts";
import { isNode } from "./nodes.ts";

/** Gives a number from 0 up to, but not including, 1. */
export type Random = () => number;

/**
 * Draws a random form. A call that is none gives null, so that the cue's own default holds; any other value
 * comes back as it is. Lists and patterns are not looked into.
 */
export function evalMaybeRandom(value: CueValue, random?: Random): CueValue;
export function evalMaybeRandom(value: CueValue | undefined, random?: Random): CueValue | undefined;
export function evalMaybeRandom(value: CueValue | undefined, random: Random = Math.random) {
  if (typeof value === "string") return drawText(value, random);
  if (isNode(value, "funcCall")) return drawCall(value, random);
  if (isRange(value)) return drawNumber(value.type, value.min, value.max, random);
  return value;
}

/** The form in which an `osc(...)` cue keeps its random numbers. */
function isRange(value: unknown) {
  return isNode(value, "rand") || isNode(value, "irand") || isNode(value, "birand");
}

function drawCall({ name, args }: FuncCallValue, random: Random): CueValue {
  const [first, second] = args;
  if (args.length === 1 && Array.isArray(first) && (name === "rand" || name === "rnd"))
    return drawItem(first, random);
  const low = toNumber(first);
  const high = toNumber(second);
  const isReadable = RANGE_CALLS.has(name) && args.length === 2 && !Number.isNaN(low + high);
  return isReadable ? drawNumber(name, low, high, random) : null;
}

const RANGE_CALLS: ReadonlySet<string> = new Set(["rand", "irand", "birand", "hrand"]);

function drawItem(items: readonly CueValue[], random: Random): CueValue {
  const item = items[Math.floor(random() * items.length)] ?? null;
  const number = typeof item === "string" && item.trim() !== "" ? Number(item) : Number.NaN;
  return Number.isNaN(number) ? item : number;
}

/** Scores often keep the call in quotes: `speed:"rand(0.5,2)"`. */
function drawText(text: string, random: Random): string | number {
  const [, name, first, second = first] = CALL_TEXT.exec(text.replace(/["']/g, "").trim()) ?? [];
  const low = Number(first);
  const high = Number(second);
  return name && !Number.isNaN(low + high) ? drawNumber(name, low, high, random) : text;
}

const CALL_TEXT = /^(rand|irand|birand)\(\s*([\d.-]+)\s*(?:,\s*([\d.-]+)\s*)?\)$/;

function drawNumber(name: string, low: number, high: number, random: Random): number {
  const number = low + random() * (high - low);
  if (name === "irand") return Math.floor(number);
  return name === "birand" && random() < 0.5 ? -number : number;
}

function toNumber(value: CueValue | undefined): number {
  return typeof value === "object" && value !== null ? Number.NaN : Number(value);
}

const RANDOM_CALLS: ReadonlySet<unknown> = new Set([...RANGE_CALLS, "rnd"]);
const RANDOM_PATTERNS: ReadonlySet<unknown> = new Set(["Prand", "Pxrand", "Pshuf", "Pchoose", "Pwrand"]);

/** True when using the value draws random numbers, so that clients cannot run it in step. */
export function isRandomised(value: unknown): boolean {
  if (typeof value === "string") return /^\s*["']?\s*(?:rand|irand|birand|hrand)\s*\(/.test(value);
  if (Array.isArray(value)) return value.some(isRandomised);
  if (typeof value !== "object" || value === null) return false;
  if (isRange(value)) return true;
  const { type, name, args, values, list }: Partial<Record<string, unknown>> = { ...value };
  if (type === "funcCall" || type === "func") return RANDOM_CALLS.has(name) || isRandomised(args);
  const pattern = [name, type].find((word) => typeof word === "string" && /^P[a-z]+$/.test(word));
  if (RANDOM_PATTERNS.has(pattern) || isRandomised(list)) return true;
  return (pattern !== undefined || type === "pattern") && isRandomised(values);
}
