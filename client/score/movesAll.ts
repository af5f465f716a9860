import { cuesIn } from "../parser/cueId.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { TYPE_BY_WORD } from "../parser/kinds/cueWords.ts";
import { cueTextIn } from "../parser/speltNames.ts";

/** The name may stand beside the id, as Inkscape keeps it. A layer that is called so there holds marks, and is none. */
export const MARKS =
  '[id^="rehearsal_"], [id^="rehearsal("], :is([*|label^="rehearsal_"], [*|label^="rehearsal("]):not([*|groupmode])';

/** Whether a layer holds what all players go by: rehearsal marks, rests, repeats, pages. */
export function movesAll(layer: Element): boolean {
  if (layer.querySelector(MARKS)) return true;
  return [...layer.querySelectorAll('[data-velmora], [id*="("]')].some((element) =>
    cuesIn(cueTextIn((name) => element.getAttribute(name))).some(leads),
  );
}

function leads(cue: string): boolean {
  const type = TYPE_BY_WORD.get(/^(?:cue:)?(\w+)/.exec(cue)?.[1] ?? "");
  return type !== undefined && "leads" in CUE_KINDS[type];
}
