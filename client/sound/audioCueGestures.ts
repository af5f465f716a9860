import { cueUid } from "../engine/cueUid.ts";
import { fireCue } from "../engine/fireCue.ts";
import { isSounding, stopOldestSound, togglePause } from "../engine/sounds.ts";
import { scopeOf } from "../state/cueScope.ts";
import { watchPresses } from "../ui/presses.ts";
import { answerTo, clickKindOf } from "./clickRules.ts";
import { endSound, writtenFadeOut } from "./soundEnd.ts";
import { soundStateOf } from "./soundState.ts";

/** Time in which a second click makes a double click of the first. */
const DOUBLE_CLICK_MS = 300;
/** Seconds, for a cue that names no fade. */
const STOP_FADE = 0.3;

/** Milliseconds of the page's clock, and the click that waits whether another one follows. */
interface Clicks {
  lastAt: number;
  pending: ReturnType<typeof setTimeout> | undefined;
}

const clicksOn = new WeakMap<Element, Clicks>();

/**
 * Lets a performer play a cue by hand: a click plays it, or pauses it and lets it go on; a double click or a
 * long press stops all of it. A display that covers the element is a further area, where clicks count the same.
 */
export function bindAudioCueGestures(element: Element, area = element): void {
  const scope = scopeOf(element);
  watchPresses(area, scope, {
    click: ({ shiftKey }) => click(element, shiftKey),
    hold: () => hold(element),
  });
  scope.add(() => forgetClicks(element));
}

function hold(element: Element): boolean {
  const { clicked: cue } = soundStateOf(element);
  if (!cue || clickKindOf(cue) === "film" || !isSounding(cueUid(cue, element))) return false;
  stopAll(element);
  forgetClicks(element);
  return true;
}

function click(element: Element, withShift: boolean): void {
  const { clicked: cue } = soundStateOf(element);
  if (!cue) return;
  const now = performance.now();
  const uid = cueUid(cue, element);
  const isSecond = now - (clicksOn.get(element)?.lastAt ?? Number.NEGATIVE_INFINITY) < DOUBLE_CLICK_MS;
  const answer = answerTo({ kind: clickKindOf(cue), isSounding: isSounding(uid), isSecond, withShift });
  forgetClicks(element);
  if (answer === "stop") {
    stopAll(element);
    return;
  }
  const pending = answer === "wait" ? setTimeout(() => play(element), DOUBLE_CLICK_MS) : undefined;
  clicksOn.set(element, { lastAt: now, pending });
  if (answer === "fire") fireCue(cue, { element, byClick: true });
  else if (answer === "stop oldest") stopOldestSound(uid, writtenFadeOut(cue) ?? STOP_FADE);
}

function play(element: Element): void {
  const { clicked: cue } = soundStateOf(element);
  if (!cue) return;
  const isPaused = clickKindOf(cue) === "voice" && togglePause(cueUid(cue, element));
  if (!isPaused) fireCue(cue, { element, byClick: true });
}

function stopAll(element: Element): void {
  const { clicked: cue } = soundStateOf(element);
  if (cue) endSound(cue, element, writtenFadeOut(cue) ?? STOP_FADE);
}

function forgetClicks(element: Element): void {
  clearTimeout(clicksOn.get(element)?.pending);
  clicksOn.delete(element);
}
