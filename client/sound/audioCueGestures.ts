/*
 * Lets presses on an element, or on a display over it, start, pause and end its cue. The presses
 * go to `answerTaps`, which is given a function and not a fixed instrument, so the cue and its
 * settings are read anew at each call.
 */
import { cueUid } from "../engine/cueUid.ts";
import { fireCue } from "../engine/fireCue.ts";
import { isSounding, stopOldestSound, togglePause } from "../engine/sounds.ts";
import { scopeOf } from "../state/cueScope.ts";
import { byHand } from "../transport/jumps/eventIdentity.ts";
import { watchPresses } from "../ui/presses.ts";
import { clickKindOf } from "./clickRules.ts";
import { isJoinedByTouch } from "./joinSounds.ts";
import { endSound, writtenFadeOut } from "./soundEnd.ts";
import { soundStateOf } from "./soundState.ts";
import { answerTaps, type Instrument } from "./taps.ts";

/** Seconds, for a cue that names no fade. */
const STOP_FADE = 0.3;

/**
 * An element bound again, perhaps with another area, keeps the same taps. The weak keys let
 * removed elements be collected.
 */
const tapsOn = new WeakMap<Element, ReturnType<typeof answerTaps>>();

/** Lets a performer play an element's cue by hand, also by clicks on a display that covers it, given as `area`. */
export function bindAudioCueGestures(element: Element, area = element): void {
  const scope = scopeOf(element);
  const taps = tapsOn.get(element) ?? answerTaps(() => instrumentOf(element));
  tapsOn.set(element, taps);
  watchPresses(area, scope, taps);
  scope.add(taps.forget);
}

function instrumentOf(element: Element): Instrument | null {
  const { clicked: cue } = soundStateOf(element);
  if (!cue || isJoinedByTouch(cue, element)) return null;
  const uid = cueUid(cue, element);
  const kind = clickKindOf(cue);
  // A written fade of 0 is kept, since `??` replaces only a missing one.
  const fade = writtenFadeOut(cue) ?? STOP_FADE;
  const add = () => void byHand(() => fireCue(cue, { element }));
  return {
    kind,
    add,
    isSounding: () => isSounding(uid),
    play() {
      // Only a voice can be paused; if `togglePause` finds nothing to toggle, the cue is fired
      // like any other kind.
      if (kind !== "voice" || !togglePause(uid)) add();
    },
    stop: () => endSound(cue, element, fade),
    stopOldest: () => stopOldestSound(uid, fade),
  };
}
