import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { readStrictly } from "../../../parser/parseCue.ts";
import { cuePositions } from "../checks/cuePositions.ts";
import { withParameter } from "./withParameter.ts";

/** An element's cue text with a dragged extent; null takes it out. Answers null when none of its own cues can have one. */
export function withExtent(text: string, extent: number | null): string | null {
  const place = cuePositions(text).find(({ cue }) => canReach(cue));
  if (!place) return null;
  const { cue, start } = place;
  const changed = withParameter(cue, "extent", extent === null ? null : String(extent));
  return text.slice(0, start) + changed + text.slice(start + cue.length);
}

function canReach(cue: string): boolean {
  try {
    return CUE_KINDS[readStrictly(cue).tree.type].media === true;
  } catch {
    return false;
  }
}
