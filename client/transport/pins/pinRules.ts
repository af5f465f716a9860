import type { WorldSpan } from "../../score/worldCoords.ts";

/** What a composer asked of a pin, and where its element was drawn. Places and shifts are in world units. */
export interface PinRule {
  readonly home: WorldSpan;
  /** "playhead", or the edge of the window where the element comes to rest. */
  readonly edge: string;
  /** What lets the hold begin: the element's middle or its last end at the playhead, or its arrival at the edge. */
  readonly engage: "middle" | "trailing" | "edge";
  /** How long the way from the playhead to the edge takes. */
  readonly glideMs: number;
  /** Infinity for a pin that is held until something lets it go. */
  readonly durationMs: number;
}

export interface PinState {
  /**
   * A pinned element is held, a drifting one scrolls on from where it was let go, and a skipped one stays as it
   * was drawn until the playhead goes back before what has released it.
   */
  readonly phase: "waiting" | "pinned" | "drifting" | "released" | "skipped";
  readonly heldMs: number;
  /** How far along the scroll axis the element stands from where it was drawn. */
  readonly shift: number;
}

/** This screen at this moment. */
export interface PinView {
  readonly playheadX: number;
  readonly reversed: boolean;
  readonly isPlaying: boolean;
  /** Playing time since the last look. */
  readonly stepMs: number;
  /** World units that the playhead goes in a ms, less than 0 to the left. */
  readonly pace: number;
  /** What the window shows of the score. */
  readonly window: WorldSpan;
  /** What stays free between a held element and the window's edge. */
  readonly margin: number;
}

export const WAITING: PinState = { phase: "waiting", heldMs: 0, shift: 0 };
const RELEASED: PinState = { ...WAITING, phase: "released" };

/** What becomes of a pin as the score moves. Answers the same state when nothing changes. */
export function movePin(pin: PinRule, state: PinState, view: PinView): PinState {
  const isReached = hasReached(pin, view);
  if (state.phase === "skipped") return state;
  if (state.phase === "waiting")
    return isReached && view.isPlaying ? holdFor(pin, sinceReached(pin, view), view) : state;
  if (!isReached) return WAITING;
  if (state.phase === "pinned") return holdFor(pin, state.heldMs + view.stepMs, view);
  return state.phase === "drifting" && isOutOfSight(pin, state, view) ? RELEASED : state;
}

/** What becomes of a pin whose release point is passed. One that could not be held yet is skipped. */
export function releasedState(pin: PinRule, state: PinState, view: PinView): PinState {
  if (state.phase === "pinned") return startReturn(state);
  if (state.phase !== "waiting") return state;
  return hasReached(pin, view) ? RELEASED : { ...WAITING, phase: "skipped" };
}

/** Whether the playhead has come to `x`, in the direction in which the score is read. */
export function isPassed(x: number, { playheadX, reversed }: PinView): boolean {
  return reversed ? playheadX <= x : playheadX >= x;
}

function hasReached(pin: PinRule, view: PinView): boolean {
  return isPassed(engagePoint(pin, view), { ...view, playheadX: reachingPoint(pin, view) });
}

const reachingPoint = (pin: PinRule, view: PinView): number =>
  pin.engage === "edge" ? anchorFor(pin, view) : view.playheadX;

function engagePoint({ home, engage }: PinRule, { reversed }: PinView): number {
  if (engage !== "trailing") return middleOf(home);
  return reversed ? home.start : home.end;
}

/** How long a pin has been held that was met on the way, as after a stall. */
function sinceReached(pin: PinRule, view: PinView): number {
  const distance = reachingPoint(pin, view) - engagePoint(pin, view);
  return view.pace === 0 ? 0 : Math.min(distance / view.pace, view.stepMs);
}

/** Holds a pin. It is let go as its time was over, also where this page looks only later. */
function holdFor(pin: PinRule, heldMs: number, view: PinView): PinState {
  const over = heldMs - pin.durationMs;
  return over < 0
    ? applyHold(pin, heldMs, view)
    : startReturn(applyHold(pin, pin.durationMs, before(view, over)));
}

function before(view: PinView, ms: number): PinView {
  const distance = view.pace * ms;
  const { start, end } = view.window;
  return {
    ...view,
    playheadX: view.playheadX - distance,
    window: { start: start - distance, end: end - distance },
  };
}

/** Where the held point of the element belongs. */
function anchorFor({ edge, home }: PinRule, { playheadX, reversed, window, margin }: PinView): number {
  const inset = margin + (home.end - home.start) / 2;
  switch (edge) {
    case "left":
    case reversed ? "end" : "start":
      return window.start + inset;
    case "right":
    case reversed ? "start" : "end":
      return window.end - inset;
    default:
      return playheadX;
  }
}

function applyHold(pin: PinRule, heldMs: number, view: PinView): PinState {
  const anchor = anchorFor(pin, view);
  const share = pin.glideMs > 0 ? Math.min(1, heldMs / pin.glideMs) : 1;
  const eased = share * share * (3 - 2 * share);
  const at = view.playheadX + (anchor - view.playheadX) * eased;
  // At the playhead it rides on the point that has met it; at an edge it rests wholly in view.
  const held = pin.edge === "playhead" ? engagePoint(pin, view) : middleOf(pin.home);
  return { phase: "pinned", heldMs, shift: at - held };
}

/** Lets go of an element. It goes home only out of sight: in view it would move back over music that is still to come. */
function startReturn(state: PinState): PinState {
  return state.shift === 0 ? RELEASED : { ...state, phase: "drifting" };
}

function isOutOfSight({ home }: PinRule, { shift }: PinState, { window, margin }: PinView): boolean {
  return home.end + shift < window.start - margin || home.start + shift > window.end + margin;
}

function middleOf({ start, end }: WorldSpan): number {
  return (start + end) / 2;
}
