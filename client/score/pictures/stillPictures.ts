import { watchLayout } from "../../core/frame.ts";
import type { Scope } from "../../core/scope.ts";
import { type Box, cut, isEmpty, isWithin, lengthOf, overlap, rulerFor, union, widened } from "./boxes.ts";
import { isInPictures, markShapes, SHAPE } from "./drawingChange.ts";
import { drawPicture } from "./drawPicture.ts";
import { keepPictures } from "./keptPictures.ts";
import { isSmall, livelyIn } from "./livelyElements.ts";
import { makeSheet, type PictureSheet } from "./pictureSheet.ts";
import { type SortedDrawing, type StillPart, sortDrawing } from "./sortDrawing.ts";

/**
 * A browser goes through all shapes of a drawing for each frame in which one of them moves. Of a rich drawing, what
 * stands still is therefore shown as pictures under it. The shapes stay in their places, unseen, for all who measure,
 * press or read them. As soon as somebody changes one, the drawing shows itself again, until new pictures are there.
 */

/** Elements in one picture: the page stands still while it is read. */
const IN_PICTURE = 800;
/** Ms before pictures are made. They double with each time that pictures have not lasted. */
const CALM_MS = 1500;
const LONGEST_CALM_MS = 8000;
const LASTING_MS = 60_000;
/** Lively elements whose boxes are read in one frame. */
const CHECKED_PER_FRAME = 2;
const EVERY_CHANGE = {
  subtree: true,
  childList: true,
  characterData: true,
  attributes: true,
  attributeOldValue: true,
} as const;

export function showStillParts(drawing: SVGSVGElement, scope: Scope): void {
  /** What has changed under a picture, and will do so again. */
  const changed = new Set<Element>();
  /** Where each lively element has been, with room for where it may go next. */
  const reaches = new Map<Element, Box>();
  const moved = new Set<Element>();
  let still: readonly StillPart[] = [];
  let sheet: PictureSheet | null = null;
  const kept = keepPictures();
  let calm = CALM_MS;
  let begun = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const observer = new MutationObserver((changes) => {
    const found = changes.filter((change) => isInPictures(change, drawing, still.at(-1)!.element));
    if (found.length > 0) {
      for (const { type, target } of found)
        if (type === "attributes" && target instanceof Element && isSmall(target)) changed.add(target);
      takeBack();
    } else for (const { target } of changes) noteMoved(target);
  });
  scope.add(
    watchLayout(() => {
      const boxOf = moved.size > 0 ? rulerFor(drawing) : undefined;
      for (const element of [...moved].slice(0, CHECKED_PER_FRAME)) {
        moved.delete(element);
        const box = boxOf?.(element);
        if (box && !isEmpty(box) && goesUnderPictures(element, box)) return takeBack;
      }
      return undefined;
    }),
  );
  scope.add(() => {
    clearTimeout(timer);
    showShapes();
    kept.forget();
  });
  timer = setTimeout(showPictures, calm);

  function noteMoved(target: Node): void {
    if (!(target instanceof Element)) return;
    const shape = target.closest(`[${SHAPE}]`) ?? target.querySelector(`[${SHAPE}]`);
    if (shape) moved.add(shape);
  }

  /** It has come further than before, to where something still should cover it. */
  function goesUnderPictures(element: Element, box: Box): boolean {
    const before = reaches.get(element);
    if (before && isWithin(box, before)) return false;
    const reach = extend(element, box);
    return still.some(
      (part) =>
        overlap(part.box, reach) &&
        element.compareDocumentPosition(part.element) & Node.DOCUMENT_POSITION_FOLLOWING,
    );
  }

  function extend(element: Element, box: Box): Box {
    const seen = union(reaches.get(element) ?? box, box);
    // Enough to turn, and to grow to double its size.
    const reach = widened(seen, Math.hypot(seen.right - seen.left, seen.bottom - seen.top));
    reaches.set(element, reach);
    return reach;
  }

  function takeBack(): void {
    showShapes();
    calm = performance.now() - begun > LASTING_MS ? CALM_MS : Math.min(calm * 2, LONGEST_CALM_MS);
    clearTimeout(timer);
    timer = setTimeout(showPictures, calm);
  }

  function showShapes(): void {
    observer.disconnect();
    moved.clear();
    drawing.parentElement?.classList.remove("shows-pictures");
    sheet?.remove();
    sheet = null;
  }

  async function showPictures(): Promise<void> {
    let sorted = sort();
    if (!sorted && changed.size > 0) {
      // One of them lies under a blended shape. It may have changed for once, as when somebody saves.
      changed.clear();
      sorted = sort();
    }
    if (!sorted?.still.length) return;
    begun = performance.now();
    markShapes(drawing, sorted.shapes);
    still = sorted.still;
    observer.observe(drawing, EVERY_CHANGE);
    const made = makeSheet(drawing, kept);
    sheet = made;
    try {
      for (const piece of pieces()) {
        // Shadows and blurred edges reach beyond an element's box.
        const around = widened(piece, Math.max(piece.right - piece.left, piece.bottom - piece.top) / 10);
        const parts = still.filter(({ box }) => overlap(widened(box, 1), around));
        if (parts.length > 0) await made.add(piece, (frame) => drawPicture(drawing, parts, frame));
        if (sheet !== made) return;
      }
      drawing.parentElement?.classList.add("shows-pictures");
    } catch (error) {
      if (sheet !== made) return;
      console.warn("[pictures] The drawing stays as it is:", error);
      showShapes();
    }
  }

  function pieces(): Box[] {
    return cut(drawing, Math.ceil(drawing.getElementsByTagName("*").length / IN_PICTURE));
  }

  function sort(): SortedDrawing | null {
    const boxOf = rulerFor(drawing);
    const longest = Math.max(...pieces().map(lengthOf));
    return sortDrawing(drawing, {
      lively: new Set([...livelyIn(drawing), ...changed]),
      boxOf,
      reachOf(element) {
        const [box, reach] = [boxOf(element), reaches.get(element)];
        return isEmpty(box) || (reach && isWithin(box, reach)) ? (reach ?? box) : extend(element, box);
      },
      isLong: (box) => lengthOf(box) > longest,
    });
  }
}
