import { publish } from "../../core/pageGlobals.ts";
import { findElementByUid } from "../../score/findElementByUid.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { velmoraAnimRegistry } from "../registry.ts";
import { goOnUnseenIf } from "../velmoraObserver.ts";
import type { Point } from "./movement.ts";

/** How something stands to the object that passes over it. */
export interface Meeting {
  inside: boolean;
  /** It has fired at least once. */
  fired: boolean;
  /** Its middle at the last look, in px of the window. */
  place?: Point;
}

/** What fires as an object passes over it, one for each object and cue. */
export interface ProbeTarget extends Meeting {
  readonly el: Element;
  fire: () => void;
  /** Only the first time. */
  once: boolean;
  /** What is met in its place, one by one, such as the notes of a stave. */
  parts?: (() => Iterable<ProbePart>) | undefined;
  readonly notes: WeakMap<Element, Meeting>;
}

export interface ProbePart {
  readonly element: Element;
  readonly fire: () => void;
}

interface TargetOptions extends Partial<Pick<ProbeTarget, "once" | "parts">> {
  /** The cue's text, where an element has several. */
  readonly cue?: string;
}

/** By the uid of the object that fires them. */
export const velmoraProbeTargets = new Map<string, Set<ProbeTarget>>();

/** An element whose cues are read again keeps what it knows, by object and cue. */
const known = new WeakMap<Element, Map<string, ProbeTarget>>();

/** Lets an object fire something whenever it comes over an element, until the element's cues change or go. */
export function registerProbeTarget(
  source: string,
  el: Element,
  fire: () => void,
  { once = false, parts, cue = "" }: TargetOptions = {},
): ProbeTarget {
  const targets = known.get(el) ?? new Map<string, ProbeTarget>();
  known.set(el, targets);
  const key = `${source}\n${cue}`;
  const target = targets.get(key) ?? { el, fire, once, inside: false, fired: false, notes: new WeakMap() };
  targets.set(key, Object.assign(target, { fire, once, parts }));
  velmoraProbeTargets.set(source, (velmoraProbeTargets.get(source) ?? new Set()).add(target));
  scopeOf(el).add(() => remove(source, target));
  return target;
}

function remove(source: string, target: ProbeTarget): void {
  const targets = velmoraProbeTargets.get(source);
  targets?.delete(target);
  if (targets?.size === 0) velmoraProbeTargets.delete(source);
}

/** Ends what the element waits for, and forgets that it has fired. */
function unregisterProbeTargetsFor(element: Element): void {
  forget((el) => el === element);
}

export function unregisterProbeTargetsWithin(root: Element | null | undefined): void {
  if (root) forget((el) => root.contains(el));
}

function forget(isMeant: (el: Element) => boolean): void {
  for (const [source, targets] of velmoraProbeTargets)
    for (const target of targets)
      if (isMeant(target.el)) {
        remove(source, target);
        known.delete(target.el);
      }
}

/**
 * True for an object that something waits for, and for each animation that moves it: these may have names of their own.
 * They go on although nobody sees them.
 */
export function isProbeSource(uid: string): boolean {
  if (velmoraProbeTargets.has(uid)) return true;
  const moved = velmoraAnimRegistry[uid]?.el;
  return (
    moved !== undefined && [...velmoraProbeTargets.keys()].some((name) => findElementByUid(name) === moved)
  );
}

goOnUnseenIf(isProbeSource);
publish({ velmoraProbeTargets, unregisterProbeTargetsFor, unregisterProbeTargetsWithin, isProbeSource });
