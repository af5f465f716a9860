import { publishState } from "../../core/pageGlobals.ts";
import { isScoreView } from "../../state/view.ts";
import { tellSwitched } from "../../ui/switches.ts";

/** For the scripts of a score: whether this device is the one to play what only one of them should. */
let isAudioMaster = false;

export function setAudioMaster(isOn: boolean): void {
  isAudioMaster = isOn;
  tellSwitched();
}

export const isThisAudioMaster = (): boolean => isAudioMaster;

if (isScoreView()) publishState({ isAudioMaster: { get: isThisAudioMaster } });
