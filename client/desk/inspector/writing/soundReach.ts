import { unitsOfParent } from "../../../engine/cueRegion.ts";
import { measureSpan, readScoreRuler } from "../../../score/worldCoords.ts";
import { lengthOfSound } from "../../../sound/buffers/audioFiles.ts";
import { geometry } from "../../../state/geometry.ts";
import { transport } from "../../../state/transport.ts";

/**
 * The `extent:` with which an element's sound is heard whole. Null when the element is wide enough, or does not lie on
 * a score that runs sideways.
 */
export async function soundReach(path: string, element: Element): Promise<number | null> {
  const seconds = await lengthOfSound(path);
  const ruler = element.closest("#score") && readScoreRuler();
  const span = ruler && !ruler.vertical && measureSpan(element, ruler);
  if (!span) return null;
  const length = ((seconds * 1000) / transport.duration) * geometry.scoreWidth;
  return length > span.end - span.start ? Math.ceil(length / unitsOfParent(element, ruler)) : null;
}
