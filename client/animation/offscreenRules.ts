/** An animation as the visibility observer sees it; the animation runtime's own record holds more. */
export interface ObservedAnimation {
  readonly el: Element | null;
  /** "trans" moves between waypoints, "o2p" along a path. */
  readonly kind: string;
  readonly uid: string;
  readonly trig: string;
  readonly started: boolean;
  /** It drives something else, such as sound, also while nobody sees it. */
  readonly keepAlive: boolean;
  /** It belongs to a page shown over the score. */
  readonly forceVisible: boolean;
  /** Milliseconds of the page's monotonic clock. */
  readonly registeredAt: number;
  readonly cfg: ObservedConfiguration;
  /** The observer has it rest. */
  readonly _observerPaused?: boolean;
}

export interface ObservedConfiguration {
  readonly _anim?: { pause?(): void; play?(since?: number): void } | null;
  /** "paused" when a performer has paused it. */
  readonly _armState?: string;
  /** A stop has ended this run. */
  readonly _stopped?: boolean;
  /** A performer moves it by hand. */
  readonly _touchModeActive?: boolean;
  /** False or 0 leaves it out of what the room keeps in step. */
  readonly sync?: unknown;
  /** Of a path motion: the id of its path. */
  readonly path?: unknown;
  /** Of a move: its waypoints, each an element's id or a point in the coordinates of the element's parent. */
  readonly to?: unknown;
  /** Of a move: some of them lie anywhere in its group. */
  readonly isScattered?: boolean;
}

/** What others in the page and in the room want of an animation. */
export interface AnimationUsers {
  readonly now: number;
  /** It has its use although nobody sees it, such as to fire cues by passing over them. */
  readonly isNeeded: (uid: string) => boolean;
  /** Somebody follows its values on the signal bus. */
  readonly isFollowed: (uid: string) => boolean;
  /** This page shows others where the animations stand. */
  readonly leadsOthers: boolean;
}

/** A run that has just begun may still be finding its place, and would freeze on the way. */
const SETTLING_MS = 1000;

/** Whether an animation has to go on, or rest, whatever is seen of it. */
export function isLeftAlone(animation: ObservedAnimation, users: AnimationUsers): boolean {
  const { cfg, uid } = animation;
  return (
    !cfg._anim ||
    cfg._stopped === true ||
    animation.forceVisible ||
    cfg._touchModeActive === true ||
    cfg._armState === "paused" ||
    (animation.trig === "playhead" && !animation.started) ||
    animation.keepAlive ||
    users.now - animation.registeredAt < SETTLING_MS ||
    users.isNeeded(uid) ||
    users.isFollowed(uid) ||
    (users.leadsOthers && cfg.sync !== false && cfg.sync !== 0)
  );
}
