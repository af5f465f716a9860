import { isRendered } from "../../score/isRendered.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { geometry, onRescaled, referenceWidth } from "../../state/geometry.ts";
import { placeAfter } from "../../state/scoreDirection.ts";
import { transport } from "../../state/transport.ts";
import { onPlaced, placedScore } from "../jumps/placement.ts";
import { onRelocate } from "../jumps/relocate.ts";
import { onSlide } from "../jumps/slide.ts";
import { shareStanding } from "../room/standing.ts";
import { forgetPinHome, type PinHome, pinHomeOf } from "./pinHome.ts";
import { findReleasePoint, type PinOptions, pinUidFor, readManner } from "./pinOptions.ts";
import {
  isPassed,
  movePin,
  type PinRule,
  type PinState,
  type PinView,
  releasedState,
  WAITING,
} from "./pinRules.ts";
import { showBeyondDrawing, unwrapPinned, wrapPinned } from "./pinWrapper.ts";
import { forgetScreenPin, registerScreenPin, resetScreenPins, updateScreenPins } from "./screenPins.ts";

/**
 * Holds elements of the score in view while the rest scrolls on: at the playhead or at an edge of the window, for
 * some seconds or until a release point is passed. The score carries them along, and they are moved back by as much
 * in the same step.
 */
interface Pin {
  readonly wrapper: SVGGElement;
  readonly unit: PinHome["unit"];
  readonly rule: PinRule;
  readonly uid: string | null;
  state: PinState;
}

interface PinRelease {
  /** World position of its middle. */
  readonly x: number;
  /** The pin that it lets go. */
  readonly uid: string;
  isPassed: boolean;
}

/** Between a held element and the window's edge; above and below lie the bars of the page. */
const EDGE_MARGIN_PX = { horizontal: 24, vertical: 84 };
/** How long a pin can have been held between two looks although the score has not moved. */
const LONGEST_STEP_MS = 100;

const pins = new Map<Element, Pin>();
const releases = new Map<Element, PinRelease>();
/** When the pins were last looked at, and where the playhead was; null unless the score has played on from there. */
let lastLook: { readonly at: number; readonly x: number } | null = null;

/** Pins an element once; without a time above 0, until something lets it go. Answers false for one that is not shown. */
export function registerPin(
  element: Element | null,
  seconds?: number | null,
  options: PinOptions = {},
): boolean {
  if (!element || pins.has(element)) return true;
  if (options.viewport !== undefined) {
    registerScreenPin(element, options);
    scopeOf(element).add(() => forgetScreenPin(element));
    return true;
  }
  const home = pinHomeOf(element);
  if (!home) return false;
  scopeOf(element).add(() => unregisterPin(element));
  const durationMs = seconds && seconds > 0 ? seconds * 1000 : Number.POSITIVE_INFINITY;
  const rule = { home: home.span, durationMs, ...readManner(options) };
  const uid = pinUidFor(element, options);
  pins.set(element, { wrapper: wrapPinned(element), unit: home.unit, rule, uid, state: WAITING });
  if (rule.edge !== "playhead") showBeyondDrawing(element);
  console.log(`[cuePin] registered uid=${uid ?? "(none)"} edge=${rule.edge} ms=${durationMs}`);
  if (options.until && uid) releaseAt(options.until, uid, element, rule);
  return true;
}

function releaseAt(name: string, uid: string, element: Element, { durationMs }: PinRule): void {
  const point = findReleasePoint(element, name);
  if (point) {
    registerPinRelease(point, uid, element);
    return;
  }
  const end = Number.isFinite(durationMs) ? "rewind or dur" : "rewind";
  console.warn(`[cuePin] until:${name} — no element with that id or uid; pin will only release on ${end}`);
}

/** Lets the element release a pin as its middle meets the playhead, for the first uid only. False for one not shown. */
export function registerPinRelease(
  element: Element | null,
  uid: string | undefined,
  askedBy = element,
): boolean {
  if (!element || !askedBy || !uid) return true;
  const known = releases.get(element);
  if (known) {
    if (known.uid !== uid)
      console.warn(`[cuePin] uid=${uid}: its release point releases uid=${known.uid} already`);
    return true;
  }
  const home = pinHomeOf(element);
  if (!home) {
    console.warn(`[cuePin] uid=${uid}: its release point is not shown, so nothing releases it there`);
    return false;
  }
  scopeOf(askedBy).add(() => {
    releases.delete(element);
    forgetPinHome(element);
  });
  const x = (home.span.start + home.span.end) / 2;
  releases.set(element, { x, uid, isPassed: false });
  return true;
}

/** Lets go of every pin of this uid now. Answers how many were held or waiting to be. */
export function releasePin(uid: string): number {
  const view = readView(0);
  const called = [...pins.values()].filter(
    ({ uid: own, state }) => own === uid && (state.phase === "pinned" || state.phase === "waiting"),
  );
  if (!view) return 0;
  for (const pin of called) show(pin, releasedState(pin.rule, pin.state, view));
  const skipped = called.filter(({ state }) => state.phase === "skipped").length;
  if (skipped > 0 && view.isPlaying) {
    console.warn(
      `[cuePin] uid=${uid}: ${skipped} not held yet at the release point - skipped the hold. Move it earlier, or the release later, to give it room.`,
    );
  }
  return called.length;
}

/** Follows the score. It may run as often as the score moves: only playing time counts. */
function updatePins(): void {
  updateScreenPins();
  if (pins.size === 0 && releases.size === 0) return;
  const view = readView(playingTime());
  if (!view) return;
  for (const [element, point] of releases) {
    const wasPassed = point.isPassed;
    point.isPassed = isPassed(point.x, view);
    if (point.isPassed && !wasPassed && isRendered(element)) releasePin(point.uid);
    if (wasPassed && !point.isPassed) armSkipped(point.uid);
  }
  for (const pin of pins.values()) show(pin, movePin(pin.rule, pin.state, view));
}

/** Lets skipped pins be held after all: the playhead is ahead of their release point again. */
function armSkipped(uid: string): void {
  for (const pin of pins.values()) if (pin.uid === uid && pin.state.phase === "skipped") show(pin, WAITING);
}

/** Puts everything back where it was drawn, ready for the next time through. */
function clearAllPins(): void {
  for (const pin of pins.values()) show(pin, WAITING);
  for (const point of releases.values()) point.isPassed = false;
  resetScreenPins();
}

function unregisterPin(element: Element): void {
  const pin = pins.get(element);
  if (pin) unwrapPinned(pin.wrapper);
  pins.delete(element);
  forgetPinHome(element);
}

/** How far a pin holds the element, or what it stands in, from where it was drawn, in world units. */
export function pinShiftOf(element: Element): number {
  const wrapper = element.closest(".pin-wrapper[transform]");
  const holding = [...pins.values()].find((pin) => pin.wrapper === wrapper);
  return holding?.state.shift ?? 0;
}

function playingTime(): number {
  const now = { at: performance.now(), x: transport.playheadX };
  const before = lastLook;
  lastLook = transport.isPlaying && !transport.isSeeking ? now : null;
  if (lastLook === null || before === null) return 0;
  // A page that was busy plays what it has missed, and one that has slept alone goes on from where it was.
  const playedMs = (now.x - before.x) / pace();
  return Math.min(now.at - before.at, Math.max(playedMs, LONGEST_STEP_MS));
}

/** World units by which the playhead's place grows in a ms. */
function pace(): number {
  const { speedMultiplier, duration } = transport;
  return placeAfter(0, (referenceWidth() * speedMultiplier) / duration);
}

function readView(stepMs: number): PinView | null {
  const score = placedScore();
  const { scrollMode, scrollReversed, localScale } = geometry;
  if (!score || !localScale) return null;
  const length = scrollMode === "vertical" ? score.windowHeight : score.windowWidth;
  return {
    playheadX: transport.playheadX,
    reversed: scrollReversed,
    isPlaying: transport.isPlaying && !transport.isSeeking,
    stepMs,
    pace: pace(),
    window: { start: -score.along / localScale, end: (length - score.along) / localScale },
    margin: EDGE_MARGIN_PX[scrollMode] / localScale,
  };
}

function show(pin: Pin, next: PinState): void {
  const { wrapper, unit, uid, state } = pin;
  pin.state = next;
  if (next.phase !== state.phase) {
    if (next.phase === "pinned") wrapper.setAttribute("data-pin-held", "1");
    else wrapper.removeAttribute("data-pin-held");
    // While it slides, the element would be measured on its way.
    if (next.phase !== "pinned") for (const slide of wrapper.getAnimations()) slide.cancel();
    if (next.phase === "drifting") console.log(`[cuePin] let go uid=${uid ?? "(none)"}`);
  }
  const isDisplaced = next.phase === "pinned" || next.phase === "drifting";
  if (!isDisplaced) wrapper.removeAttribute("transform");
  else if (next.shift !== state.shift || !wrapper.hasAttribute("transform")) {
    wrapper.setAttribute("transform", `translate(${next.shift * unit.x} ${next.shift * unit.y})`);
  }
}

onPlaced(updatePins);
onSlide((px, slideIn) => {
  const back = -px / (geometry.localScale || 1);
  for (const { wrapper, unit, state } of pins.values()) {
    if (state.phase === "pinned") slideIn(wrapper, unit.x * back, unit.y * back);
  }
});
onRescaled((factor, _, drawn) => {
  const follow = (x: number) => x * factor + drawn;
  for (const [element, { wrapper, uid, unit, rule, state }] of pins) {
    pins.set(element, {
      wrapper,
      uid,
      unit: { x: unit.x / factor, y: unit.y / factor },
      rule: { ...rule, home: { start: follow(rule.home.start), end: follow(rule.home.end) } },
      state: { ...state, shift: state.shift * factor },
    });
  }
  for (const [element, release] of releases) releases.set(element, { ...release, x: follow(release.x) });
});
/** All screens let go of a pin together, also one that has come during the hold. */
shareStanding("pin", {
  tell: () =>
    [...pins].flatMap(
      ([
        element,
        {
          state: { phase, heldMs, shift },
        },
      ]) => {
        const isOver = phase === "drifting" || phase === "released";
        return isOver || phase === "pinned"
          ? { element, since: performance.now() - heldMs, shift, isOver }
          : [];
      },
    ),
  join({ element, since, shift = 0, isOver }) {
    const pin = element && pins.get(element);
    const phase = !isOver ? "pinned" : shift === 0 ? "released" : "drifting";
    if (pin) show(pin, { phase, heldMs: performance.now() - since, shift });
  },
});
onRelocate(({ cause }) => {
  if (cause !== "rewind") return;
  clearAllPins();
  updatePins();
});
