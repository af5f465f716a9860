import { getZoom } from "../../score/scoreZoom.ts";
import { cueEditor } from "../../state/cueEditor.ts";
import { geometry } from "../../state/geometry.ts";
import { isEditingScore, modes } from "../../state/modes.ts";
import { pageView } from "../../state/pageView.ts";
import { transport } from "../../state/transport.ts";
import { dropPlayhead, holdPlayhead } from "../jumps/seek.ts";
import { slide } from "../jumps/slide.ts";
import { doubleTapAction } from "./doubleTap.ts";
import { isMiddleZone, makeTapPair } from "./gestureZones.ts";
import { stopScoreMomentum, throwScore } from "./glide.ts";
import { handling } from "./handling.ts";
import { makeScoreGesture, type PointerPlace, type Press, type ScoreIntent } from "./scoreGesture.ts";
import { scrubTo } from "./scrub.ts";
import { ignoresTaps, isControl, isTaken } from "./takenTargets.ts";
import { watchWheel } from "./wheel.ts";
import { endPinch, movePan, movePinch, startPan, startPinch } from "./zoomAndPan.ts";

/**
 * Tells the score's gestures what fingers, pens and mice do, and does as they say. The browser reports a finger
 * as a pointer and once more as a touch: only the pointer counts.
 */

const CATCH_UP_MS = 80;
/** Further travel of the middle button, in px, is no click. */
const CLICK_TRAVEL = 2;

const gesture = makeScoreGesture(() => {
  const isFree = !isEditingScore();
  const mayMove = isFree && !modes.transportControlsDisabled;
  const showsScore = geometry.scoreWidth > 0 && pageView.pageState.mode === "scroll";
  return {
    tap: mayMove,
    seek: mayMove && showsScore,
    pinch: mayMove && showsScore,
    middlePan: isFree && showsScore,
    fingerPan: mayMove && showsScore && handling.touchPanSingleFinger && getZoom() > 1,
  };
});
const taps = makeTapPair();
/** Where the playhead was as the hand took hold of it. */
let grabbedAt = 0;
let hasPanned = false;

/** Lets the score be moved by hand; once, at the start of the page. */
export function initTransportTouch(): void {
  const container = document.getElementById("scoreContainer");
  if (!container) {
    console.warn("[TouchSeek] #scoreContainer not found");
    return;
  }
  for (const surface of [container, document.getElementById("singlePage-container")]) {
    surface?.addEventListener("pointerdown", (event) => {
      const intents = gesture.press(pressOf(event));
      // Else the middle button would let the browser scroll.
      if (intents.some(({ type }) => type === "pan start")) event.preventDefault();
      obey(intents, event);
    });
  }
  // A pointer that has left the score, or the window, still ends what it began.
  const always = { capture: true, passive: true };
  addEventListener("pointermove", follow, always);
  addEventListener("pointerup", (event) => obey(gesture.lift(placeOf(event)), event), always);
  addEventListener("pointercancel", (event) => obey(gesture.cancel(placeOf(event)), event), always);
  container.addEventListener("auxclick", (event) => {
    // Else some systems paste what was last selected.
    if (event.button === 1 && hasPanned) event.preventDefault();
    hasPanned = false;
  });
  watchWheel(container);
}

function follow(event: PointerEvent): void {
  // A mouse that was let go outside the window comes back without a button.
  if (event.buttons === 0) obey(gesture.lift(placeOf(event)), event);
  else obey(gesture.move(placeOf(event)), event);
}

function placeOf({ pointerId: id, clientX, clientY, timeStamp: at }: PointerEvent): PointerPlace {
  return geometry.scrollMode === "vertical"
    ? { id, along: clientY, across: clientX, at }
    : { id, along: clientX, across: clientY, at };
}

function pressOf(event: PointerEvent): Press {
  const { pointerType, button, target } = event;
  return {
    ...placeOf(event),
    kind: pointerType === "touch" || pointerType === "pen" ? pointerType : "mouse",
    button: button === 0 ? "primary" : button === 1 ? "middle" : "other",
    // Nothing in the music has a use for the middle button.
    isTaken: button === 1 ? isControl(target) : isTaken(target),
    isBrake: stopScoreMomentum(),
  };
}

function obey(intents: readonly ScoreIntent[], event: PointerEvent): void {
  for (const intent of intents) act(intent, event);
}

function act(intent: ScoreIntent, event: PointerEvent): void {
  const scale = geometry.localScale || 1;
  switch (intent.type) {
    case "grab":
      capture(event);
      taps.forget();
      holdPlayhead("score");
      grabbedAt = transport.playheadX;
      // The travel that made the press a drag is made good at once, but not seen as a jerk.
      slide(() => scrubTo(grabbedAt - intent.travel / scale), CATCH_UP_MS);
      break;
    case "scrub":
      scrubTo(grabbedAt - intent.travel / scale);
      break;
    case "throw":
      throwScore(-intent.speed / scale);
      break;
    case "drop":
      dropPlayhead("score");
      break;
    case "pinch start":
      startPinch(intent.fingers);
      break;
    case "pinch":
      movePinch(intent.fingers);
      break;
    case "pinch end":
      endPinch();
      break;
    case "pan start":
      capture(event);
      hasPanned = false;
      startPan();
      break;
    case "pan":
      hasPanned ||= Math.abs(intent.travel) > CLICK_TRAVEL;
      movePan(intent.travel);
      break;
    case "tap":
      tap(event);
      break;
  }
}

/** Keeps the pointer, or the score that moves along with it would take the gesture's end for a click on a cue. */
function capture({ pointerId }: PointerEvent): void {
  try {
    document.getElementById("scoreContainer")?.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already.
  }
}

/** Answers double taps, but not at the window's edges, which call up the bars, nor while the cue editor is open. */
function tap(event: PointerEvent): void {
  const isElsewhere = !isMiddleZone(event.clientY) || ignoresTaps(event.target);
  if (isElsewhere || cueEditor.dslInspectorActive) taps.forget();
  else if (taps.isSecond(event.timeStamp)) doubleTapAction(event);
}
