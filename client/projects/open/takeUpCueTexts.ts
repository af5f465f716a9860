import { allAnimations, velmoraAnimRegistry } from "../../animation/registry.ts";
import { makeListeners } from "../../core/listeners.ts";
import { registerCues, unregisterSingleCue } from "../../engine/registerCue.ts";
import { writtenUids } from "../../parser/cueId.ts";
import { type DrawingSource, noteSavedText, sourceOf } from "../../score/drawingSource.ts";
import { findWritten, isMember, writtenCue } from "../../score/macros/writtenCue.ts";
import { drawingChanges, type NamedCue, type RewrittenElement } from "./drawingChanges.ts";
import { rewriteCue } from "./rewriteCue.ts";

const takings = makeListeners("[cue] What follows saved cues failed:");

/** Called when cues that somebody has saved have come to the screen. */
export const onCuesTakenUp = takings.add;

/** Of drawings that have been taken up. */
const known = new WeakMap<DrawingSource, readonly NamedCue[]>();

/**
 * Takes up a saved drawing that differs from the one on the screen in cue texts, or in what was put over it, while the
 * score plays on. Answers false, with nothing done, when there is more to it: then the drawing has to be opened anew.
 */
export async function takeUpCueTexts(drawing: Element, text: string, now?: SVGSVGElement): Promise<boolean> {
  const source = sourceOf(drawing);
  if (!source) return false;
  if (text === source.text) return true;
  const changes = drawingChanges(source.text, text, { cues: known.get(source), now });
  const shown = changes?.rewritten.map((change) => shownFor(change, source, drawing));
  if (!changes || !shown?.every((elements) => elements.length > 0)) return false;

  const kept = source.elements.length - changes.removed;
  const gone = source.elements.slice(kept);
  for (const element of gone) {
    unregisterSingleCue(element);
    element.remove();
  }
  const added = changes.added.map((element) => document.adoptNode(element));
  const drawn = added.flatMap((element) => [element, ...element.querySelectorAll("*")]);
  known.set(
    noteSavedText(drawing, source, text, [...source.elements.slice(0, kept), ...drawn]),
    changes.cues,
  );
  drawing.append(...added);
  registerCues(drawn.filter((element) => writtenCue(element)));
  for (const [at, { cue, formerCue, id, formerId }] of changes.rewritten.entries())
    for (const element of shown[at] ?? []) {
      // Its cues go by this name on screens that open the drawing from now on, and so must be read anew here.
      const isNamed = id !== "" && formerId === "";
      if (isNamed) element.id = id;
      if (isMember(element)) continue;
      if (cue === formerCue ? isNamed && cue : writtenCue(element) !== cue) await rewriteCue(element, cue);
    }
  // Of two animations with one name the later runs. Once that has another, the first has its name back.
  const freed = new Set(changes.rewritten.flatMap(({ formerCue }) => writtenUids(formerCue)));
  for (const { uid, el } of allAnimations())
    if (freed.has(uid) && !velmoraAnimRegistry[uid] && drawing.contains(el))
      await rewriteCue(el, writtenCue(el));
  takings.tell();
  return true;
}

/** What stands on the screen for an element of the file; nothing when its cue text cannot simply be given to that. */
function shownFor(
  change: RewrittenElement,
  { elements }: DrawingSource,
  drawing: Element,
): readonly Element[] {
  const { index, id, formerId, cue, formerCue, isAmbiguous, isInBlock } = change;
  const own = elements[index];
  const byPlace = own && !isInBlock && drawing.contains(own) ? [own] : [];
  const byId =
    formerId && !isAmbiguous
      ? [...new Set([id, formerId])].flatMap((name) => findWritten(drawing, name))
      : [];
  // On the screen it may have another id, where a second drawing had taken its own.
  const shown = byId.length > 0 ? byId : byPlace;
  return cue !== formerCue && shown.some(isMember) ? [] : shown;
}
