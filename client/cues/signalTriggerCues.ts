/*
 * Registers a rule for all kinds of cue that hands those with a signal trigger over to that
 * signal. Its answer "taken" makes the scan leave them off the playhead's list; others pass
 * through untouched.
 */
import { isSignalTrig, registerSignalTrigger } from "../control/signalTriggers.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { isSwitchedOn } from "./cueParam.ts";
import { handleCueTrigger } from "./fireCue.ts";
import { onAnyCueFound } from "./scanCues.ts";

/** `trig:fader1.t>0.7`: a signal fires the cue, and the playhead passes it by. */
onAnyCueFound(({ element, expression, cue }) => {
  const trig = cueParameter(cue, "trig");
  if (!isSignalTrig(trig)) return undefined;
  registerSignalTrigger(trig, () => void handleCueTrigger(cue, false, true, element), {
    key: element,
    cue: expression,
    once: isSwitchedOn(cue, "once"),
  });
  return "taken";
});
