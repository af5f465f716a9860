/** What project scripts import of the cue engine. */
export { checkCueTriggers, resetCueEdgeTracking } from "./checkCueTriggers.ts";
export { emitCueComplete, handleCueTrigger } from "./fireCue.ts";
export { assignCues } from "./scanCues.ts";
