import { defineCue } from "../../engine/defineCue.ts";
import { handleAudioImpulseCue } from "../../sound/impulses/impulses.ts";
import { cueDetails } from "../../sound/impulses/impulseTexts.ts";
import { primePool } from "../../sound/pools/primePool.ts";

/** `audioImpulse(path:rain, rate:40, jitter:0.5)` plays files of a folder again and again, as drops fall. */
defineCue("cueAudioImpulse", {
  prime: ({ cue, element }) => primePool(cue, element, { details: cueDetails(cue), most: 3 }),
  fire: (cue, { element, missed }) => handleAudioImpulseCue(cue, element, missed),
});
