import { crossingRuleOf } from "../engine/crossing.ts";
import { edgesOf } from "../engine/cuePlaces.ts";
import type { CueType } from "../parser/kinds/cueKinds.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";
import { onProject } from "../state/projectLife.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** Beside sounds. Movement is mostly there for the eye, and much else waits for a hand. */
const MISSED: ReadonlySet<CueType> = new Set(["cueOsc", "cueMidi", "cueText", "cueVideo", "cueMetronome"]);
let isTold = false;
onProject("opening", () => {
  isTold = false;
});

/**
 * At the start, the playhead stands within the window and the score begins at its edge. Whoever has drawn from there
 * on hears the first cues when the score is opened, and never again.
 */
export function tellOfSilentStart(): void {
  const { length } = cueState.cues.filter(isPassedOver);
  if (length === 0 || isTold) return;
  isTold = true;
  const passed = length === 1 ? "a cue before it is" : `${length} cues before it are`;
  showNotice(
    `The playhead starts here, so ${passed} left out. Leave the beginning of the drawing free, about as wide as it is high.`,
  );
}

function isPassedOver(entry: CueEntry): boolean {
  const rule = crossingRuleOf(entry.ast);
  const edges = edgesOf(entry);
  const { type } = entry.ast;
  if (!edges || rule === "none" || !(CUE_KINDS[type].sounds || MISSED.has(type))) return false;
  return rule === "region" ? edges.trailing < 0 : edges.leading < 0;
}
