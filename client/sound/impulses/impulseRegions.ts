import { watchFrame } from "../../core/frame.ts";
import { isScoreView } from "../../state/view.ts";
import { audioImpulses, stopAudioImpulse } from "./impulses.ts";

/** Ends each process with `lifetime:region` whose region the playhead has entered and left again. */
export function checkImpulseRegions(): void {
  for (const process of [...audioImpulses.values()]) {
    const isInside = process.isPlayheadInside();
    if (isInside) process.hasBeenInside = true;
    if (process.hasBeenInside && isInside === false) {
      console.log("[ImpulseRegion:exit]", process.uid);
      stopAudioImpulse(process.uid);
    }
  }
}

watchFrame("impulseRegions", () => {
  if (isScoreView()) checkImpulseRegions();
});
