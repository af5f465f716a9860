/** What project scripts import of the animations. */
export { scanAnimations as animationAssign } from "../score/cueKeepers.ts";
