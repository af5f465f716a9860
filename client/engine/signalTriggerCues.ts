import { isSignalTrig, registerSignalTrigger } from "../control/signalTriggers.ts";
import { asPart } from "../core/happening.ts";
import { cueParameter, isSwitchedOn } from "../parser/cueParameter.ts";
import { isRendered } from "../score/isRendered.ts";
import { fireCue } from "./fireCue.ts";
import { onAnyCueFound } from "./scanHooks.ts";

/** `trig:fader1.t>0.7`: a signal fires the cue, and the playhead passes it by. */
onAnyCueFound(({ element, expression, cue }) => {
  const trig = cueParameter(cue, "trig");
  if (!isSignalTrig(trig)) return undefined;
  const fire = () => isRendered(element) && asPart(expression, () => void fireCue(cue, { element }));
  registerSignalTrigger(trig, fire, {
    key: element,
    cue: expression,
    once: isSwitchedOn(cue, "once"),
  });
  return "taken";
});
