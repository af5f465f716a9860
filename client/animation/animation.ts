/** What project scripts import of the animations. They are found with all other cues. */
export { takeUpCues as animationAssign } from "../score/cueKeeper.ts";
