import { watchFrame } from "../../core/frame.ts";
import { hasLeftRegion } from "../../engine/regionVisit.ts";
import { isScoreView } from "../../state/view.ts";
import { audioImpulses, stopAudioImpulse } from "./impulses.ts";

/** Ends each process with `lifetime:region` whose region the playhead has entered and left again. */
export function checkImpulseRegions(): void {
  for (const process of [...audioImpulses.values()]) {
    if (!hasLeftRegion(process, process.isPlayheadInside())) continue;
    console.log("[ImpulseRegion:exit]", process.uid);
    stopAudioImpulse(process.uid);
  }
}

watchFrame("impulseRegions", () => {
  if (isScoreView()) checkImpulseRegions();
});
