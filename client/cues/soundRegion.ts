import type { CueAst, CueType } from "../parser/ast.ts";
import { isAuthoredExtentGroup } from "../parser/authoredExtent.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { type ScoreRuler, spanOfBox, type WorldSpan } from "../score/worldCoords.ts";
import { soundStateOf } from "./soundState.ts";

const SOUND_TYPES: ReadonlySet<CueType> = new Set<CueType>([
  "cueAudio",
  "cueAudioPool",
  "cueAudioImpulse",
  "cueSynth",
]);

/**
 * Where the playhead is inside a cue: the element's box, widened by the cue's extent or, for a sound, to the
 * small group in which the composer drew an extent beside it. Null while the element is not rendered.
 *
 * Reads one layout box, or two things of layout for a widened region.
 */
export function measureRegion(element: Element, cue: CueAst, ruler: ScoreRuler): WorldSpan | null {
  const box = element.getBoundingClientRect();
  if (!isRendered(box)) return null;
  const span = spanOfBox(box, ruler);
  const extent = ruler.vertical ? 0 : (soundStateOf(element).extent ?? writtenExtent(cue));
  if (extent > 0) return { start: span.start, end: span.start + extent * unitsOfParent(element, ruler) };
  const group = element.parentElement;
  const isDrawn =
    SOUND_TYPES.has(cue.type) && element.localName !== "g" && isAuthoredExtentGroup(group, element);
  return isDrawn && group ? spanOfBox(group.getBoundingClientRect(), ruler) : span;
}

/** The cue's `extent:`, in units of the element's parent; 0 without one. */
export function writtenExtent(cue: CueAst): number {
  const extent = Number(cueParameter(cue, "extent"));
  return extent > 0 && Number.isFinite(extent) ? extent : 0;
}

/** What is hidden has a box of nothing at the window's corner. */
function isRendered({ width, height, left, top }: DOMRectReadOnly): boolean {
  return width > 0 || height > 0 || left !== 0 || top !== 0;
}

/** World units for one unit of the parent's frame, in which extents are written. */
function unitsOfParent({ parentElement }: Element, { pixelsPerUnit }: ScoreRuler): number {
  const frame = parentElement instanceof SVGGraphicsElement ? parentElement.getScreenCTM() : null;
  return frame ? Math.hypot(frame.a, frame.b) / pixelsPerUnit : 1;
}
