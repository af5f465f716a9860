import { publishFields } from "../core/pageGlobals.ts";
import type { CueAst, CueOf } from "../parser/ast.ts";
import type { CueType } from "../parser/kinds/cueKinds.ts";
import { onProject } from "./projectLife.ts";

/** One cue that the playhead fires. */
export interface CueEntry {
  /** The cue's expression, by which all clients know it. */
  readonly id: string;
  /** `id`, or `id#2` for the second element with the same expression: state is kept under this. */
  readonly key: string;
  /** World position of the element's leading edge before anything moved it; null when it cannot be measured. */
  homeWorldX: number | null;
  ast: CueAst;
  readonly element: Element;
  /** Stays false, for scripts that look for it: `triggeredCues` knows what has fired. */
  triggered: boolean;
}

export type EntryOf<Type extends CueType> = CueEntry & { readonly ast: CueOf<Type> };

export interface CueState {
  /** In the order of the scans; a project script may replace the list. */
  cues: CueEntry[];
  /** Keys and cue texts that have fired since the last jump. */
  triggeredCues: Set<string>;
}

export const cueState: CueState = { cues: [], triggeredCues: new Set() };

onProject("opening", () => {
  cueState.cues = [];
  cueState.triggeredCues = new Set();
});
publishFields(cueState, "cues", "triggeredCues");
