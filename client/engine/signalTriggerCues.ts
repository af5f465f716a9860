import { isSignalTrig, registerSignalTrigger } from "../control/signalTriggers.ts";
import { asPart, during, isBy } from "../core/happening.ts";
import { cueParameter, isSwitchedOn } from "../parser/cueParameter.ts";
import { isRendered } from "../score/isRendered.ts";
import { fireCue } from "./fireCue.ts";
import { onAnyCueFound } from "./scanHooks.ts";

/** `trig:fader1.t>0.7`: a signal fires the cue, and the playhead passes it by. */
onAnyCueFound(({ element, expression, cue }) => {
  const trig = cueParameter(cue, "trig");
  if (!isSignalTrig(trig)) return undefined;
  const fire = () => {
    // Every page sees the signal change, also where a hand has begun that on one of them.
    const by = isBy("score") ? "score" : null;
    if (isRendered(element)) during({ by }, () => asPart(expression, () => void fireCue(cue, { element })));
  };
  registerSignalTrigger(trig, fire, {
    key: element,
    cue: expression,
    once: isSwitchedOn(cue, "once"),
  });
  return "taken";
});
