import { joinOpenRegions } from "../engine/checkCueTriggers.ts";
import { element } from "../ui/element.ts";
import { openNoticeBar } from "../ui/noticeBar.ts";
import { isAudioAwake, sharedAudioCtx, wakeAudio } from "./graph/audioContext.ts";

/** Answers false, and asks the performer for a touch, while the browser does not let a sound begin. */
export async function wakeFor(sound: string): Promise<boolean> {
  if (isAudioAwake() || (await wakeAudio())) return true;
  console.warn(`[audio] ${sound} is not played: the browser waits for somebody to touch this page`);
  askForTouch();
  return false;
}

/** Stays until the page may sound. What sounds elsewhere by then is joined. */
function askForTouch(): void {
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
  };
  sharedAudioCtx.addEventListener("statechange", answer);
}
