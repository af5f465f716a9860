import { isSwitchedOn } from "../parser/cueParameter.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { afterLoad } from "../state/afterLoad.ts";
import { cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { element } from "../ui/element.ts";
import { endNotice, openNoticeBar, showNotice } from "../ui/noticeBar.ts";
import { isAudioAwake, sharedAudioCtx, wakeAudio } from "./graph/audioContext.ts";
import { askForReturn, onSoundBack } from "./graph/returns.ts";

/** Frames after a load by which a browser has opened its audio, if it may. */
const SETTLED = 60;
/** Milliseconds after a touch by which each device sounds that can. */
const TOUCH_HELPS = 3000;
/** Milliseconds after a call by which a device has its sound back. */
const RETURN_MS = 1000;

const NO_LOUDSPEAKER = "This device stays silent: the browser finds no loudspeaker or headphones.";
const TAKEN = "A call or another app has this device's sound. The score is heard here again after that.";

/** A touch has not helped, and no other will until something changes. */
let isTouchVain = false;
let isSilenceTold = false;

/** Answers false, and asks the performer for a touch, while the browser does not let a sound begin. */
export async function wakeFor(sound: string): Promise<boolean> {
  if (isAudioAwake() || (await wakeAudio())) return true;
  console.warn(`[audio] ${sound} is not played: the browser waits for somebody to touch this page`);
  if (!isTouchVain) askForTouch(sharedAudioCtx);
  return false;
}

/** Says that the page is silent: once, and not with each sound. */
function tellSilence(): void {
  if (!isSilenceTold) showNotice(NO_LOUDSPEAKER);
  isSilenceTold = true;
}

/** What the browser keeps silent until somebody touches the page: the audio context, and films. */
const silent = new Set<object>();

/** Asks for a touch until all is heard, or could not be heard anyway. */
export function askForTouch(asking: object): void {
  silent.add(asking);
  const notice = openNoticeBar(NOTICE, []);
  if (!notice) return;
  endNotice(TAKEN);
  notice.message.append(
    element("strong", {}, "Touch this screen once"),
    ", so that it can sound: browsers wait for that.",
  );
  const lookLater = () =>
    setTimeout(() => {
      if (isAudioAwake() || !notice.bar.isConnected) return;
      isTouchVain = true;
      endAsking(sharedAudioCtx);
      if (hasSounded()) showNotice(TAKEN);
      else tellSilence();
    }, TOUCH_HELPS);
  addEventListener("pointerup", lookLater, { capture: true, once: true });
}

const NOTICE = "touch-notice";

/** To be called when what was asked for is heard, or over. */
export function endAsking(asked: object): void {
  silent.delete(asked);
  if (silent.size === 0) document.getElementById(NOTICE)?.remove();
}

onSoundBack(() => {
  isTouchVain = isSilenceTold = false;
  endNotice(TAKEN);
  endAsking(sharedAudioCtx);
});

const hasSounded = () => sharedAudioCtx.currentTime > 0;

/** What a call or a lock has silenced goes on by itself, where the browser allows that. */
async function goOn(): Promise<void> {
  if (!hasSounded() || sharedAudioCtx.isHeld || (await wakeAudio())) return;
  isTouchVain = false;
  await new Promise((resolve) => setTimeout(resolve, RETURN_MS));
  if (!document.hidden && hasSounds()) await wakeFor("what sounded before");
}

askForReturn(sharedAudioCtx, () => void goOn());

const hasSounds = () =>
  cueState.cues.some(
    ({ ast }) => CUE_KINDS[ast.type].sounds || isSwitchedOn(ast, "audio") || isSwitchedOn(ast, "sound"),
  );

// A score with sounds asks as it opens, before the first of them is lost.
onProject("playable", (scope) => {
  afterLoad(scope, SETTLED, () => {
    if (hasSounds()) void wakeFor("the score");
  });
});
