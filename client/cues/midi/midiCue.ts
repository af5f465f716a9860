import { defineCue } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { readWord } from "../../parser/cueParameter.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { watchPresses } from "../../ui/presses.ts";

defineCue("cueMidi", {
  /** `midi(…, trig:click)` plays on a click too. */
  found({ element, cue }) {
    if (readWord(cue, "trig") !== "click") return undefined;
    const click = () => void fireCue(cue, { element, byClick: true });
    watchPresses(element, scopeOf(element), { click });
    return undefined;
  },
});
