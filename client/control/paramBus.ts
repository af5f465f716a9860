import { publish as publishNames } from "../core/pageGlobals.ts";
import { stayAwake } from "../core/stillness.ts";
import type { OscRef, SignalRef } from "../parser/ast.ts";
import { onProject } from "../state/projectLife.ts";

/**
 * The page's one store of live values. Whatever moves writes here, and everybody who follows the path has been
 * called when the write returns. The forms of a path:
 * - "fader1.t": a uid, and after the first dot one of its channels (which may hold dots itself);
 * - "osc:pedal/1": a raw value that came in for the OSC address /pedal/1;
 * - "cue:synthA.amp": a value sent from outside to one parameter of one cue.
 */
const values = new Map<string, unknown>();
onProject("another", () => values.clear());

/** Who wrote a value, and with `isRestored` that it was only put back. Holds for the call: records are used again. */
export type SignalMeta = Readonly<Record<string, unknown>>;

export type SignalCallback = (value: unknown, path: string, meta: SignalMeta) => void;

interface Follower {
  readonly callback: SignalCallback;
  readonly onSilence?: (() => void) | undefined;
  ended: boolean;
}

// The lists of followers are replaced, never changed, so that a callback may subscribe and unsubscribe.
const byPath = new Map<string, readonly Follower[]>();
const byPrefix = new Map<string, readonly Follower[]>();
let prefixes: readonly (readonly [prefix: string, followers: readonly Follower[]])[] = [];

const NO_META: SignalMeta = {};
let isDebugging = false;

/** Writes a value and calls its followers, changed or not; answers whether it changed. */
export function set(path: string, value: unknown, meta: SignalMeta = NO_META): boolean {
  if (typeof path !== "string" || path === "") {
    console.warn("[ParamBus] Invalid path:", path);
    return false;
  }
  const changed = values.get(path) !== value;
  values.set(path, value);
  if (changed) stayAwake();
  if (isDebugging && changed) console.log(`[ParamBus] ${path} = ${value}`, meta);

  const followers = byPath.get(path);
  if (followers) notify(followers, value, path, meta, "[ParamBus] Subscriber error:");
  for (const [prefix, watchers] of prefixes) {
    if (path.startsWith(prefix)) notify(watchers, value, path, meta, "[ParamBus] Wildcard subscriber error:");
  }
  return changed;
}

/** Forgets the value of a path that nothing writes any more, and tells all that follows it. */
export function forget(path: string): void {
  if (!values.delete(path)) return;
  for (const { ended, onSilence } of byPath.get(path) ?? []) if (!ended) onSilence?.();
}

export function get(path: string, fallback?: unknown): unknown {
  return values.has(path) ? values.get(path) : fallback;
}

/** The number that a path says; undefined when it says none. */
export const readNumber = (path: string): number | undefined => numberIn(values.get(path));

/** Hears each later write to a path, or to all that begin with the text before a final "*". The answer ends that. */
export function subscribe(pattern: string, callback: SignalCallback, onSilence?: () => void): () => void {
  const follower: Follower = { callback, onSilence, ended: false };
  const isPrefix = pattern.endsWith("*");
  const followers = isPrefix ? byPrefix : byPath;
  const key = isPrefix ? pattern.slice(0, -1) : pattern;
  followers.set(key, [...(followers.get(key) ?? []), follower]);
  if (isPrefix) prefixes = [...byPrefix];

  return () => {
    if (follower.ended) return;
    follower.ended = true;
    const others = (followers.get(key) ?? []).filter((other) => other !== follower);
    if (others.length > 0) followers.set(key, others);
    else followers.delete(key);
    if (isPrefix) prefixes = [...byPrefix];
  };
}

/** Subscribes to one path and passes over all values but numbers. `onSilence` is called once the path is forgotten. */
export function followNumber(
  path: string,
  callback: (value: number, meta: SignalMeta) => void,
  onSilence?: () => void,
): () => void {
  const hear: SignalCallback = (value, _path, meta) => {
    const number = numberIn(value);
    if (number !== undefined) callback(number, meta);
  };
  return subscribe(path, hear, onSilence);
}

/** The stored values whose path begins with the prefix, in the order of their first write. */
export function snapshot(prefix = ""): Record<string, unknown> {
  return Object.fromEntries([...values].filter(([path]) => path.startsWith(prefix)));
}

/** Whether anybody would hear of a path that begins with the prefix. */
export function hasSubscribers(prefix: string): boolean {
  for (const path of byPath.keys()) if (path.startsWith(prefix)) return true;
  return prefixes.some(([followed]) => prefix.startsWith(followed) || followed.startsWith(prefix));
}

/** Where the raw values of an OSC address are kept. */
export function oscPath(address: string): string {
  return `osc:${address.replace(/^\//, "")}`;
}

/** The path that a reference in a cue follows. */
export function pathOf(ref: SignalRef | OscRef): string {
  return ref.type === "oscRef" ? oscPath(ref.address) : `${ref.source}.${ref.channel}`;
}

export interface SignalPath {
  readonly uid: string;
  readonly channel: string;
  /** Of a raw OSC path only, without the leading slash. */
  readonly address: string;
}

/** Takes a path apart; null when it names neither a channel nor an OSC address. */
export function parsePath(path: unknown): SignalPath | null {
  if (typeof path !== "string") return null;
  if (path.startsWith("osc:")) return { uid: "", channel: "", address: path.slice(4) };
  const dot = path.indexOf(".");
  if (dot < 1 || path.endsWith(".")) return null;
  return { uid: path.slice(0, dot), channel: path.slice(dot + 1), address: "" };
}

/** The number that a value says: of several, such as a field of switches sends them, the first one. */
function numberIn(value: unknown): number | undefined {
  if (Array.isArray(value)) return value.length > 0 ? numberIn(value[0]) : 0;
  if (typeof value === "boolean") return Number(value);
  return typeof value === "number" && Number.isFinite(value) ? value : undefined;
}

function notify(
  followers: readonly Follower[],
  value: unknown,
  path: string,
  meta: SignalMeta,
  complaint: string,
): void {
  for (const follower of followers) {
    if (follower.ended) continue;
    try {
      follower.callback(value, path, meta);
    } catch (error) {
      console.error(complaint, error);
    }
  }
}

/** The bus as project scripts know it. */
export const velmoraParamBus = {
  get,
  set,
  subscribe,
  snapshot,
  list: (prefix = "") => Object.keys(snapshot(prefix)),
  setDebugMode: (on: boolean) => {
    isDebugging = on;
  },
};
publishNames({ velmoraParamBus });
