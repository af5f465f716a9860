/** What project scripts import of the cue engine. */
export { checkCueTriggers, resetCueEdgeTracking } from "./checkCueTriggers.ts";
export { emitCueComplete, waitForCueComplete } from "./cueCompletion.ts";
export { handleCueTrigger } from "./fireCue.ts";
export { primeCueVisuals, registerSingleCue, unregisterSingleCue, updateCueElement } from "./registerCue.ts";
export { assignCues } from "./scanCues.ts";
