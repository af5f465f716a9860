import { followDraggedId } from "../../score/dragging.ts";
import { originalOf } from "../../score/drawing/portablePart.ts";
import type { DrawingSource } from "../../score/drawingSource.ts";
import { rewriteInBlocks } from "../../score/macros/reuseBlocks.ts";
import { isMember, writtenCue } from "../../score/macros/writtenCue.ts";
import type { AlteredElement } from "./compareDrawings.ts";

/**
 * What stands on the screen for an element of the file: several where it lies in a block. Nothing when its cue text cannot
 * simply be given to that.
 */
export function shownFor(
  { index, cue, formerCue }: AlteredElement,
  { elements }: DrawingSource,
  drawing: Element,
): readonly Element[] {
  const own = elements[index];
  if (!own || !drawing.contains(own)) return [];
  const shown = [own, ...(own.closest(BLOCK) ? copiesOf(own, drawing) : [])];
  return cue !== formerCue && shown.some(isMember) ? [] : shown;
}

const BLOCK = '[id^="reuse("]';

function copiesOf(original: Element, drawing: Element): Element[] {
  return [...drawing.querySelectorAll(`${BLOCK}, ${BLOCK} *`)].filter(
    (each) => each !== original && originalOf(each) === original,
  );
}

const DRAWING = "svg:not(svg svg)";

/** Gives elements their new ids. What stands for a macro on the screen has one of its own there, and so has each drawing. */
export function nameElements(
  altered: readonly AlteredElement[],
  shown: readonly (readonly Element[])[],
): void {
  for (const [at, { id, formerId, cue }] of altered.entries())
    for (const element of shown[at] ?? []) {
      if (element.matches(DRAWING)) continue;
      const isNamed = id !== "" && id !== formerId && id !== cue;
      if (isNamed || (id && element.id === formerId)) element.id = id;
      followDraggedId(element);
      if (element.getAttribute("data-velmora-diskid") === formerId)
        element.setAttribute("data-velmora-diskid", id);
    }
}

/** The new cue texts that the screen does not show yet. To be asked before anything is changed there. */
export function newCues(
  altered: readonly AlteredElement[],
  shown: readonly (readonly Element[])[],
): ReadonlyMap<Element, string> {
  return new Map(
    altered.flatMap(({ cue, formerCue }, at) =>
      shown[at]!.filter((element) => cue !== formerCue && writtenCue(element) !== cue).map(
        (element) => [element, cue] as const,
      ),
    ),
  );
}

/** Has later copies of blocks hold the new cue texts, too. */
export function followCues(cues: ReadonlyMap<Element, string>): void {
  for (const [element, cue] of cues) if (element.closest(BLOCK)) rewriteInBlocks(element, cue);
}
