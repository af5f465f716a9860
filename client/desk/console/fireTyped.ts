import { isAtWork } from "../../animation/course.ts";
import { type AnimEntry, animationsOn } from "../../animation/registry.ts";
import { behaviourOf } from "../../engine/defineCue.ts";
import { fireCue } from "../../engine/fireCue.ts";
import type { CueAst, CueOf } from "../../parser/ast.ts";
import { cuesIn } from "../../parser/cueId.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { CUE_KINDS, type MovingType } from "../../parser/kinds/cueKinds.ts";
import { movesElement } from "../../parser/nodes.ts";
import { parseCueToAST } from "../../parser/parseCue.ts";
import { byHand } from "../../transport/jumps/eventIdentity.ts";

/** What goes to outside software: the room drops what only one page tells, unless that was done by hand. */
const TOLD_OUTSIDE: ReadonlySet<CueAst["type"] | undefined> = new Set(["cueOsc", "cueMidi"]);

/** Fires what somebody has typed, here or for all pages, also when the same has just been fired. */
export function fireTyped(expression: string, element: Element | null, where: "here" | "everywhere"): void {
  for (const cue of cuesIn(expression)) {
    const tree = parseCueToAST(cue);
    const fire = () =>
      fireCue((tree && element && inPlaceOf(tree, element)) ?? cue, { force: true, element });
    if (where === "here" && TOLD_OUTSIDE.has(tree?.type)) byHand(fire);
    else fire();
  }
}

/**
 * A movement that names no animation takes the place of the one of its kind that the element has, also before the
 * playhead has met that: two would pull at the element, and what follows the first would not hear of the second. Null
 * where there is none to replace.
 */
function inPlaceOf(cue: CueAst, element: Element): CueAst | null {
  if (!movesElement(cue)) return null;
  const [kind] = CUE_KINDS[cue.type].words;
  const present = animationsOn(element).filter(({ cfg }) => cfg.kind === kind);
  const own = present.find(({ cfg }) => isAtWork(cfg)) ?? present[0];
  if (!own || cueParameter(cue, "uid") !== undefined) return null;
  if (!isWaiting(own)) return named(cue, own.uid);
  if (isAtWork(own.cfg)) behaviourOf(cue.type)?.stop?.(own.uid);
  return null;
}

function named<Cue extends CueOf<MovingType>>(cue: Cue, uid: string): Cue {
  return { ...cue, args: [...cue.args, { type: "uid", value: uid }] };
}

/** It begins by a hand, or has to appear first, and will do so again: it keeps its place. */
function isWaiting(entry: AnimEntry): boolean {
  const { _armed, _fadeIn, trig } = entry.cfg;
  return _armed || _fadeIn !== undefined || (trig === "click" && !isAtWork(entry.cfg));
}
