import { makeListeners } from "../core/listeners.ts";
import type { CueAst } from "../parser/ast.ts";
import type { CueType } from "../parser/kinds/cueKinds.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { behaviourOf, type Firing } from "./defineCue.ts";
import { shouldPlayOnThisClientDSL } from "./roles.ts";

/** Former names of types, which trees that scripts have built may still bear. */
const OLDER_TYPES: ReadonlyMap<string, CueType> = new Map([
  ["cueMetro", "cueMetronome"],
  ["page", "cuePage"],
  ["text", "cueText"],
]);

const missing = new Set<string>();
const playedElsewhere = makeListeners<[element: Element]>("[cue] A sound of others was not shown:");

/** Called with the element of a sound that other clients play now and this one does not. */
export const onPlayedElsewhere = playedElsewhere.add;

/** Has the cue's kind do its work in this very call, and answers what it answers. */
export function dispatchCue(cue: CueAst, firing: Firing): unknown {
  if (CUE_KINDS[cue.type]?.sounds && !shouldPlayOnThisClientDSL(cue)) {
    if (firing.element) playedElsewhere.tell(firing.element);
    return undefined;
  }
  const behaviour = behaviourOf(OLDER_TYPES.get(cue.type) ?? cue.type);
  if (behaviour?.fire) return behaviour.fire(cue, firing);
  // Once for each kind: a score may hold hundreds of cues that this page cannot run.
  if (!missing.has(cue.type)) console.warn(`[CueDSL] ⚠ Unsupported cue type: ${cue.type}`);
  missing.add(cue.type);
  return undefined;
}
