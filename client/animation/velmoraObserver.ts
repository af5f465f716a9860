import { hasSubscribers } from "../control/paramBus.ts";
import { publish } from "../core/pageGlobals.ts";
import { afterFrames } from "../core/waitForFrames.ts";
import { onScanned } from "../engine/scanHooks.ts";
import { zoomChanged } from "../score/scoreZoom.ts";
import { geometry } from "../state/geometry.ts";
import { identity } from "../state/identity.ts";
import { drawingScope } from "../state/project.ts";
import { rest, wake } from "./course.ts";
import { isJourneyOnScreen, isOnScreen, pathOf } from "./journeyOnScreen.ts";
import { leadership } from "./leadership.ts";
import { type AnimationUsers, isLeftAlone, type ObservedAnimation } from "./offscreenRules.ts";
import { animationsOn, velmoraAnimRegistry } from "./registry.ts";

/** Pauses animations that nobody sees, until they come back into view. It never starts one: that is up to the cues. */
type UidTest = (uid: string) => boolean;

const needs: UidTest[] = [];
/** Tells which animations go on although nobody sees them, such as those that fire cues or move a pen. */
export function goOnUnseenIf(test: UidTest): void {
  needs.push(test);
}

const POLL_MS = 500;

let observer: IntersectionObserver | null = null;
let poll: ReturnType<typeof setInterval> | undefined;
let refreshing = false;
const observed = new Set<Element>();
/** The animations that travel on each path. */
const pathToUids = new Map<Element, Set<string>>();

/** Observes all that is registered, for a drawing that has just been scanned. */
export function initializeObserver(): void {
  stopObserving();
  observer = new IntersectionObserver(followView, { root: geometry.scoreContainer, threshold: 0.01 });
  drawingScope()?.add(stopObserving);
  observeNew(observer);
  let lastTransform: string | undefined;
  // The score scrolls by a transform, of which an intersection observer hears nothing.
  poll = setInterval(() => {
    if (document.hidden) return;
    const transform = document.getElementById("scrollStage")?.style.transform ?? "";
    if (transform === lastTransform) return;
    lastTransform = transform;
    checkAnimationVisibility();
  }, POLL_MS);
}

/** Observes what has been registered since; a scan that registers hundreds has it done once, at its end. */
export function refreshObserver(): void {
  if (refreshing) return;
  refreshing = true;
  queueMicrotask(() => {
    refreshing = false;
    if (observer) observeNew(observer);
    else initializeObserver();
  });
}

/** Looks at every animation at once, against the window: after a load, a jump, a scroll or a zoom. */
export function checkAnimationVisibility(): void {
  const users = animationUsers();
  // All boxes are read before anything is paused, since a pause may write styles.
  const changes = Object.values(velmoraAnimRegistry).filter((animation) => {
    if (!animation.el) return false;
    // What has come to be needed meanwhile goes on unseen.
    if (isLeftAlone(animation, users)) return animation._observerPaused === true;
    const visible = isOnScreen(animation.el) || isJourneyOnScreen(animation);
    return animation._observerPaused === true ? visible : !visible;
  });
  for (const animation of changes) {
    if (animation._observerPaused) wake(animation.cfg);
    else rest(animation.cfg);
  }
}

function followView(records: readonly IntersectionObserverEntry[]): void {
  const users = animationUsers();
  for (const { target, isIntersecting } of records) {
    const onPath = pathToUids.get(target);
    if (onPath && isIntersecting) {
      for (const uid of onPath) if (velmoraAnimRegistry[uid]) wake(velmoraAnimRegistry[uid].cfg);
      continue;
    }
    for (const animation of animationsOn(target)) {
      if (isLeftAlone(animation, users)) continue;
      if (isIntersecting) wake(animation.cfg);
      else if (!animation._observerPaused && !isWanted(target, animation)) rest(animation.cfg);
    }
  }
}

/** Whether an animation goes on: it is in sight, or a pin holds it at the window's edge, where it would flicker. */
function isWanted(target: Element, animation: ObservedAnimation): boolean {
  return target.closest("[data-pin-held]") !== null || isJourneyOnScreen(animation);
}

function observeNew(by: IntersectionObserver): void {
  // A page that was turned has taken its elements along.
  for (const element of [...observed, ...pathToUids.keys()]) if (!element.isConnected) forget(element, by);
  for (const [uid, animation] of Object.entries(velmoraAnimRegistry)) {
    if (!animation.el || observed.has(animation.el)) continue;
    observed.add(animation.el);
    by.observe(animation.el);
    const path = pathOf(animation);
    if (!path) continue;
    const uids = pathToUids.get(path) ?? new Set();
    pathToUids.set(path, uids.add(uid));
    by.observe(path);
  }
}

function forget(element: Element, by: IntersectionObserver): void {
  observed.delete(element);
  pathToUids.delete(element);
  by.unobserve(element);
}

function stopObserving(): void {
  observer?.disconnect();
  observer = null;
  clearInterval(poll);
  observed.clear();
  pathToUids.clear();
}

function animationUsers(): AnimationUsers {
  return {
    now: performance.now(),
    isNeeded: (uid) => needs.some((test) => test(uid)),
    isFollowed: (uid) => hasSubscribers(`${uid}.`),
    leadsOthers: identity.clients.length > 1 && leadership.isLeader(),
  };
}

zoomChanged.on(() => afterFrames(1, checkAnimationVisibility));
onScanned(refreshObserver);
publish({ refreshObserver, checkAnimationVisibility });
