import { publishState } from "../../core/pageGlobals.ts";
import { isScoreView } from "../../state/view.ts";
import { showPagePart } from "../../ui/pageParts.ts";

/** For the scripts of a score: whether this device is the one to play what only one of them should. */
let isAudioMaster = false;

export function setAudioMaster(isOn: boolean): void {
  isAudioMaster = isOn;
  document.getElementById("audio-master-button")?.classList.toggle("active", isOn);
}

export function initAudioMaster(): void {
  if (!isScoreView()) return;
  const button = document.getElementById("audio-master-button");
  button?.addEventListener("click", () => setAudioMaster(!isAudioMaster));
  showPagePart("audio-master");
  publishState({ isAudioMaster: { get: () => isAudioMaster } });
}
