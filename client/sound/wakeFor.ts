import { joinOpenRegions } from "../engine/checkCueTriggers.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { afterLoad } from "../state/afterLoad.ts";
import { cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { element } from "../ui/element.ts";
import { openNoticeBar, showNotice } from "../ui/noticeBar.ts";
import { isAudioAwake, sharedAudioCtx, wakeAudio } from "./graph/audioContext.ts";
import { joinRestingSounds } from "./joinSounds.ts";

/** Frames after a load by which a browser has opened its audio, if it may. */
const SETTLED = 60;
/** Milliseconds after a touch by which each device sounds that can. */
const TOUCH_HELPS = 3000;

/** A touch has not helped: this device has nothing to sound with. */
let isTouchVain = false;

/** Answers false, and asks the performer for a touch, while the browser does not let a sound begin. */
export async function wakeFor(sound: string): Promise<boolean> {
  if (isAudioAwake() || (await wakeAudio())) return true;
  console.warn(`[audio] ${sound} is not played: the browser waits for somebody to touch this page`);
  askForTouch();
  return false;
}

/** Stays until the page may sound, or could not do so anyway. What sounds elsewhere by then is joined. */
function askForTouch(): void {
  if (isTouchVain) return;
  const notice = openNoticeBar("touch-notice", []);
  if (!notice) return;
  notice.message.append(
    element("strong", {}, "Touch this screen once"),
    ", so that it can sound: browsers wait for that.",
  );
  const answer = () => {
    if (!isAudioAwake()) return;
    sharedAudioCtx.removeEventListener("statechange", answer);
    notice.bar.remove();
    joinOpenRegions();
    joinRestingSounds();
  };
  sharedAudioCtx.addEventListener("statechange", answer);
  const lookLater = () =>
    setTimeout(() => {
      if (isAudioAwake()) return;
      isTouchVain = true;
      notice.bar.remove();
      showNotice("This device stays silent: the browser finds no loudspeaker or headphones.");
    }, TOUCH_HELPS);
  addEventListener("pointerup", lookLater, { capture: true, once: true });
}

// A score with sounds asks as it opens, before the first of them is lost.
onProject("playable", (scope) => {
  afterLoad(scope, SETTLED, () => {
    if (cueState.cues.some(({ ast }) => CUE_KINDS[ast.type].sounds)) void wakeFor("the score");
  });
});
