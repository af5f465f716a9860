import { allAnimations, velmoraAnimRegistry } from "../../animation/registry.ts";
import { writtenUids } from "../../parser/cueId.ts";
import { cueInName } from "../../parser/speltNames.ts";
import { originalOf } from "../../score/drawing/portablePart.ts";
import type { DrawingSource } from "../../score/drawingSource.ts";
import { rewriteInBlocks } from "../../score/macros/reuseBlocks.ts";
import { isMember, writtenCue } from "../../score/macros/writtenCue.ts";
import { followDraggedId } from "../../score/preProcessDrag.ts";
import type { AlteredElement } from "./compareDrawings.ts";
import { rewriteCue } from "./rewriteCue.ts";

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

/** Gives elements their new cue texts and ids. */
export async function rewriteElements(
  drawing: Element,
  altered: readonly AlteredElement[],
  shown: readonly (readonly Element[])[],
): Promise<void> {
  for (const [at, { cue, formerCue, id, formerId, attributes }] of altered.entries())
    for (const element of shown[at] ?? []) {
      // Its cues go by this name on screens that open the drawing from now on, and so must be read anew here.
      const isNamed = id !== "" && id !== formerId && id !== cue;
      const shownCue = writtenCue(element);
      // One that stands for a macro on the screen has an id of its own there.
      if (isNamed || (id && element.id === formerId)) element.id = id;
      followDraggedId(element);
      if (element.getAttribute("data-velmora-diskid") === formerId)
        element.setAttribute("data-velmora-diskid", id);
      if (isMember(element)) continue;
      // A name beside the id has been put there with the other attributes, and nothing has read it yet.
      const isInName = cueInName((name) => attributes.find((each) => each.name === name)?.now) === cue;
      if (cue === formerCue ? isNamed && cue : isInName || shownCue !== cue) await rewriteCue(element, cue);
    }
  for (const [at, { cue, formerCue }] of altered.entries()) {
    const [own] = shown[at] ?? [];
    if (cue !== formerCue && own?.closest(BLOCK)) rewriteInBlocks(own, cue);
  }
  // Of two animations with one name the later runs. Once that has another, the first has its name back.
  const freed = new Set(altered.flatMap(({ formerCue }) => writtenUids(formerCue)));
  for (const { uid, el } of allAnimations())
    if (freed.has(uid) && !velmoraAnimRegistry[uid] && drawing.contains(el))
      await rewriteCue(el, writtenCue(el));
}
