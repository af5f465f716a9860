import type { CueAst } from "../parser/ast.ts";
import { isAuthoredExtentGroup } from "../parser/authoredExtent.ts";
import { cueParameter } from "../parser/cueParameter.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { authoredParent } from "../score/authoredParent.ts";
import { measureSpan, type ScoreRuler, type WorldSpan } from "../score/worldCoords.ts";

/** Widths of the regions in which cues sound now, in units of the element's parent; 0 when the element alone is one. */
const extents = new WeakMap<Element, number>();

/** The extent that was noted for the element; undefined where there is none, and the cue's own text counts. */
export function notedExtent(element: Element): number | undefined {
  return extents.get(element);
}

export function noteExtent(element: Element, extent: number): void {
  extents.set(element, extent);
}

export function forgetExtent(element: Element): void {
  extents.delete(element);
}

/**
 * Where the playhead is inside a cue: the element, widened by the cue's extent or, for a sound, to the small group
 * in which the composer drew an extent beside it. Null while the element is not rendered. Reads two things of
 * layout, or three for an extent.
 */
export function measureRegion(element: Element, cue: CueAst, ruler: ScoreRuler): WorldSpan | null {
  const extent = ruler.vertical ? 0 : (notedExtent(element) ?? writtenExtent(cue));
  const group = authoredParent(element);
  const isSound = CUE_KINDS[cue.type].sounds && element.localName !== "g";
  if (group && extent === 0 && isSound && isAuthoredExtentGroup(group, element))
    return measureSpan(group, ruler);
  const span = measureSpan(element, ruler);
  return span && extent > 0 ? { ...span, end: span.start + extent * unitsOfParent(element, ruler) } : span;
}

/** The cue's `extent:`, in units of the element's parent; 0 without one. */
export function writtenExtent(cue: CueAst): number {
  const extent = Number(cueParameter(cue, "extent"));
  return extent > 0 && Number.isFinite(extent) ? extent : 0;
}

/** World units for one unit of the parent's frame, in which extents are written. */
export function unitsOfParent(element: Element, { toWorld }: ScoreRuler): number {
  const parent = authoredParent(element);
  const frame = parent instanceof SVGGraphicsElement ? parent.getScreenCTM() : null;
  if (!frame) return 1;
  const { a, b } = toWorld.multiply(DOMMatrix.fromMatrix(frame));
  return Math.hypot(a, b);
}
