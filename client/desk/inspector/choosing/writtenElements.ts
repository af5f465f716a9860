import { readDrawing } from "../../../../common/drawing/drawing.ts";
import { elementKey } from "../../../../common/drawing/elementKey.ts";
import type { ElementPlace } from "../../../../common/drawing/spliceScore.ts";
import { withoutCopySuffix } from "../../../parser/cueId.ts";
import { cueInName } from "../../../parser/speltNames.ts";
import type { AlteredElement } from "../../../projects/saved/compareDrawings.ts";
import { onTakenUp, type TakenUp } from "../../../projects/saved/takeUpSave.ts";
import { originalOf } from "../../../score/drawing/portablePart.ts";
import { type DrawingSource, sourceOf } from "../../../score/drawingSource.ts";
import { patternHostOf } from "../../../score/macros/preProcessPattern.ts";

/** An element as the drawing's file holds it. */
export interface WrittenElement {
  /** The one that it gets with its first save, when it has none yet. */
  readonly id: string;
  readonly isNameless: boolean;
  /** Its id, with a number where an earlier element has the same. */
  readonly key: string;
  /** Where it is found when its id does not tell. */
  readonly seen: ElementPlace;
  readonly cue: string;
  /**
   * In older scores, and from drawing programs without attributes, the name is the cue text. What Inkscape calls a label
   * stands beside a name of its own.
   */
  readonly cueIn: "attribute" | "name" | "label";
  /** Others have the same id, so that nothing but a cue of its own can mean it. */
  readonly isAmbiguous: boolean;
  /** Number of the element that it lies in. */
  readonly parent: number;
}

/** Long enough to know an element again; a line drawn by hand can have a hundred thousand. */
const SEEN_LETTERS = 300;

interface WrittenDrawing {
  readonly byShown: Map<Element, WrittenElement>;
  /** Ids of the lines that show how far sounds reach. */
  readonly lines: ReadonlySet<string>;
}

const known = new WeakMap<DrawingSource, WrittenDrawing>();

/** The one that an element on the screen was made from; null for pictures of sounds, copies from other files and the like. */
export function writtenElementOf(element: Element, drawing: Element): WrittenElement | null {
  const source = sourceOf(drawing);
  const drawn = originalOf(patternHostOf(element) ?? element);
  return (source && drawn && read(source).byShown.get(drawn)) ?? null;
}

/** What stands on the screen for an element of the file. */
export function findByKey(drawing: Element, key: string): Element | undefined {
  return sourceOf(drawing)?.elements.find(
    (element) => element.isConnected && writtenElementOf(element, drawing)?.key === key,
  );
}

/** Whether the file holds the line of a sound's reach. */
export function hasLine(source: DrawingSource, id: string): boolean {
  return read(source).lines.has(id);
}

function read(source: DrawingSource): WrittenDrawing {
  return known.get(source) ?? readElements(source);
}

/** To read a large drawing again with each cue that is saved in it would hold up the composer's own page. */
function follow({ before, now, changes }: TakenUp): void {
  const written = known.get(before);
  const isKnown = ({ index, id, formerId, isAmbiguous }: AlteredElement) =>
    id !== "" &&
    !isAmbiguous &&
    (formerId === id || formerId === "") &&
    written?.byShown.has(now.elements[index]!);
  if (!written || !changes.isInPlace || !changes.altered.every(isKnown)) return;
  known.delete(before);
  known.set(now, written);
  for (const { index, id, cue, tag } of changes.altered) {
    const shown = now.elements[index]!;
    const former = written.byShown.get(shown)!;
    const element: WrittenElement = {
      ...former,
      id,
      cue,
      isNameless: false,
      cueIn: cue === "" || /\sdata-velmora\s*=/.test(tag) ? "attribute" : placeOfNamed({ id }),
      key: former.isNameless ? id : former.key,
      seen: { place: former.seen.place, tag: tag.slice(0, SEEN_LETTERS) },
    };
    written.byShown.set(shown, element);
  }
}

onTakenUp(follow);

function readElements(source: DrawingSource): WrittenDrawing {
  const drawing = readDrawing(source.text);
  const byShown = new Map<Element, WrittenElement>();
  const lines = new Set<string>();
  let index = 0;
  let lineEnd = 0;
  const open: { readonly place: number; readonly end: number }[] = [];
  for (const [place, element] of drawing.elements.entries()) {
    const { attributes, start, tagEnd, end } = element;
    while ((open.at(-1)?.end ?? end) <= start) open.pop();
    const parent = open.at(-1)?.place ?? 0;
    open.push({ place, end });
    // Those are not counted among what is shown.
    if ("data-extent-for" in attributes) {
      lineEnd = end;
      lines.add(attributes["id"] ?? "");
    }
    if (start < lineEnd) continue;
    const { id = "", "data-velmora": cue } = attributes;
    const isAmbiguous = id !== "" && (drawing.byId.get(id)?.length ?? 0) > 1;
    const key = elementKey(drawing, element, place, source.file);
    const named = cue === undefined ? cueInName((name) => attributes[name]) : "";
    const written: WrittenElement = {
      id: id || key,
      isNameless: !id,
      cueIn: named ? placeOfNamed(attributes) : "attribute",
      parent,
      isAmbiguous,
      key,
      seen: { place, tag: drawing.text.slice(start, Math.min(tagEnd, start + SEEN_LETTERS)) },
      cue: cue ?? withoutCopySuffix(named),
    };
    const shown = source.elements[index++];
    if (shown) byShown.set(shown, written);
  }
  const written = { byShown, lines };
  known.set(source, written);
  return written;
}

/** Of a cue that stands in no attribute of its own. */
function placeOfNamed(names: Readonly<Record<string, string>>): "name" | "label" {
  return cueInName((name) => (name === "inkscape:label" ? null : names[name])) ? "name" : "label";
}
