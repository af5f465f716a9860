import { makeListeners } from "../core/listeners.ts";
import { publish, publishState } from "../core/pageGlobals.ts";
import type { Scope } from "../core/scope.ts";
import { setMotionTests } from "../score/motion.ts";
import { scopeOf } from "../state/cueScope.ts";
import { geometry } from "../state/geometry.ts";
import { type AnimCfg, isOscEnabled } from "./animCfg.ts";

/** An animation of the score, from when its cue is read until the cue changes or goes. */
export interface AnimEntry {
  readonly uid: string;
  readonly el: Element;
  /** The kind, and for some the mode in which it moves: "rotate-sequence". */
  readonly kind: string;
  readonly cfg: AnimCfg;
  readonly trig: string;
  /** Starts it as its cue does, after its delay and in the look of its `init:`. */
  readonly startFn: () => void;
  /** Its cue has come by, and the playhead takes it back when it returns to before that. */
  readonly started: boolean;
  /** It drives something else, such as sound, also while nobody sees it. */
  readonly keepAlive: boolean;
  /** It belongs to a page shown over the score. */
  readonly forceVisible: boolean;
  /** Milliseconds of the page's monotonic clock. */
  readonly registeredAt: number;
  /** Ends when another registration takes its place, and when its cue changes or goes. */
  readonly scope: Scope;
  /** Nobody sees it, so it rests. */
  readonly _observerPaused: boolean;
}

/** Runs that keep their own time, such as control lanes. All members are optional. */
export interface RunningAnimation {
  readonly uid?: string;
  /** Called once a frame. */
  tick?(): void;
  stop?(): void;
  pause?(): void;
  resume?(): void;
  play?(): void;
}

/** Every animation of the page by its uid. */
export const velmoraAnimRegistry: Record<string, AnimEntry> = Object.create(null);
export const runningAnimations = new Map<string, RunningAnimation>();

/**
 * By element, what its cues have registered under each uid. A copy of the element takes the uid over in the registry,
 * but its own animation stays. Asked in every frame for each cue, so it must not grow with the registry.
 */
const known = new WeakMap<Element, Map<string, AnimEntry>>();
const everyone = new Set<AnimEntry>();

const registrations = makeListeners<[entry: AnimEntry]>("[animation] What joins an animation failed:");

/**
 * Called for each animation once it is known and before it starts by itself: labels are laid over it, and a page
 * that joins late starts it where the room has it. What has been started here is not started again.
 */
export const onRegistered = registrations.add;

export function registerAnimation(el: Element, kind: string, cfg: AnimCfg, startFn: () => void): AnimEntry {
  const { uid, trig } = cfg;
  const before = velmoraAnimRegistry[uid];
  if (before && before.el !== el)
    console.warn(`[velmoraAnim] ⚠️ Duplicate UID "${uid}" — claimed by a different element`);
  before?.scope.dispose();
  const entry: AnimEntry = {
    uid,
    el,
    kind,
    cfg,
    trig: trig || "auto",
    startFn,
    get started() {
      return cfg._isMet;
    },
    get _observerPaused() {
      return cfg._restsSince !== undefined;
    },
    get keepAlive() {
      return isKeptAlive(cfg);
    },
    registeredAt: performance.now(),
    forceVisible: geometry.isPageOverlay,
    scope: scopeOf(el).child(),
  };
  velmoraAnimRegistry[uid] = entry;
  el.setAttribute("data-anim-uid", uid);
  entry.scope.add(() => delete velmoraAnimRegistry[uid]);
  remember(entry);
  registrations.tell(entry);
  return entry;
}

function remember(entry: AnimEntry): void {
  const { el, uid } = entry;
  const ofElement = known.get(el) ?? new Map<string, AnimEntry>();
  if (!known.has(el)) {
    known.set(el, ofElement);
    scopeOf(el).add(() => {
      known.delete(el);
      el.removeAttribute("data-anim-uid");
      for (const each of ofElement.values()) everyone.delete(each);
    });
  }
  const before = ofElement.get(uid);
  if (before) everyone.delete(before);
  everyone.add(entry);
  ofElement.set(uid, entry);
}

/** Those in the registry, and those whose uids copies of their elements bear as well. */
export function allAnimations(): readonly AnimEntry[] {
  return [...everyone];
}

export function animationOn(el: Element, uid: string): AnimEntry | undefined {
  return known.get(el)?.get(uid);
}

export function animationsOn(el: Element): readonly AnimEntry[] {
  return [...(known.get(el)?.values() ?? [])];
}

/** True while something that its cue has started is at work on the element. */
function isElementAnimating(el: Element | null): boolean {
  return el !== null && someAnimationOn(el, ({ started, uid }) => started || runningAnimations.has(uid));
}

function someAnimationOn(el: Element, test: (entry: AnimEntry) => boolean): boolean {
  for (const entry of known.get(el)?.values() ?? []) if (test(entry)) return true;
  return false;
}

export function registerRunningAnimation(uid: string, animation: RunningAnimation): void {
  if (uid) runningAnimations.set(uid, animation);
}

export function clearRunningAnimation(uid: string): void {
  runningAnimations.delete(uid);
}

/** `observer:` decides whether it may rest unseen; without it, what sends OSC goes on. */
function isKeptAlive(cfg: AnimCfg): boolean {
  const observer = cfg.astArgs.find(({ type }) => type === "observer")?.value;
  return observer === undefined
    ? cfg.osc > 0 || isOscEnabled(cfg)
    : /^(?:0|off|false|no)$/i.test(String(observer));
}

/** Kinds that change how an element looks, and not where it is. */
const STAYING_KINDS: ReadonlySet<string> = new Set(["color", "fade"]);

/** Kinds whose elements wait elsewhere than where they were drawn. */
const AWAY_KINDS: ReadonlySet<string> = new Set(["o2p"]);

const isAway = ({ cfg, uid }: AnimEntry) =>
  (cfg._anim !== null && !STAYING_KINDS.has(cfg.kind)) ||
  AWAY_KINDS.has(cfg.kind) ||
  runningAnimations.has(uid);

setMotionTests({
  /** What stands in a turning group is carried along. */
  around(element) {
    for (let at: Element | null = element; at; at = at.parentElement)
      if (someAnimationOn(at, isAway)) return true;
    return false;
  },
  within(element) {
    for (const entry of everyone)
      if (entry.el !== element && element.contains(entry.el) && isAway(entry)) return true;
    return false;
  },
});
publish({ velmoraAnimRegistry, isElementAnimating });
publishState({ runningAnimations: { get: () => runningAnimations } });
