import { fireCue } from "../engine/fireCue.ts";
import { onCueFound, onCuesReleased } from "../engine/scanHooks.ts";
import type { CueOf } from "../parser/ast.ts";
import { readWord } from "../parser/cueParameter.ts";
import { watchPresses } from "../ui/presses.ts";

/** `midi(…, trig:click)` plays on a click too. By element, as its cue reads now; null once it has gone. */
const clickable = new WeakMap<Element, CueOf<"cueMidi"> | null>();

onCueFound("cueMidi", ({ element, cue }) => {
  if (readWord(cue, "trig") !== "click") return undefined;
  const isBound = clickable.has(element);
  clickable.set(element, cue);
  if (isBound) return undefined;
  watchPresses(element, {
    click() {
      const current = clickable.get(element);
      if (current) fireCue(current, { element, byClick: true });
    },
  });
  return undefined;
});
onCuesReleased((element) => {
  if (clickable.has(element)) clickable.set(element, null);
});
