import { type Drawing, readDrawing } from "../../../common/drawing/drawing.ts";
import type { NamelessElement } from "../../../common/drawing/spliceScore.ts";
import { type DrawingSource, sourceOf } from "../../score/drawingSource.ts";
import { isCueId } from "../../score/macros/writtenCue.ts";

/** An element as the drawing's file holds it. */
export interface WrittenElement {
  /** The one that it gets with its first save, when it has none yet. */
  readonly id: string;
  /** Set for one without an id: where it stands. */
  readonly nameless: NamelessElement | null;
  readonly cue: string;
  /** In older scores the id itself is the cue text. */
  readonly isCueInId: boolean;
  /** Several elements of one id cannot be told apart when one of them is saved. */
  readonly isAmbiguous: boolean;
  /** Number of the element that it lies in. */
  readonly parent: number;
}

interface WrittenDrawing {
  readonly byId: ReadonlyMap<string, WrittenElement>;
  readonly byShown: ReadonlyMap<Element, WrittenElement>;
}

const known = new WeakMap<DrawingSource, WrittenDrawing>();

/** The one that an element on the screen was made from; null for pictures of sounds, copies from elsewhere and the like. */
export function writtenElementOf(element: Element, drawing: Element): WrittenElement | null {
  const source = sourceOf(drawing);
  if (!source) return null;
  const { byId, byShown } = known.get(source) ?? readElements(source);
  const id = element.getAttribute("data-velmora-diskid") ?? element.id;
  // Where another drawing had taken the id, it has an ending here.
  return byShown.get(element) ?? byId.get(id) ?? byId.get(id.replace(/__[a-z0-9]+$/, "")) ?? null;
}

function readElements(source: DrawingSource): WrittenDrawing {
  const drawing = readDrawing(source.text);
  const byId = new Map<string, WrittenElement>();
  const byShown = new Map<Element, WrittenElement>();
  let index = 0;
  let lineEnd = 0;
  const open: { readonly place: number; readonly end: number }[] = [];
  for (const [place, { attributes, start, tagEnd, end }] of drawing.elements.entries()) {
    while ((open.at(-1)?.end ?? end) <= start) open.pop();
    const parent = open.at(-1)?.place ?? 0;
    open.push({ place, end });
    // Those are not counted among what is shown.
    if ("data-extent-for" in attributes) lineEnd = end;
    if (start < lineEnd) continue;
    const { id = "", "data-velmora": cue } = attributes;
    const isCueInId = cue === undefined && isCueId(id);
    const tag = drawing.text.slice(start, tagEnd);
    const written: WrittenElement = {
      id: id || idFor(`${source.file}${tag}`, place, drawing),
      nameless: id ? null : { place, tag },
      cue: cue ?? (isCueInId ? id : ""),
      ...{ isCueInId, parent },
      isAmbiguous: id !== "" && drawing.byId.get(id)?.length !== 1,
    };
    if (id) byId.set(id, written);
    const shown = source.elements[index++];
    if (shown) byShown.set(shown, written);
  }
  const read = { byId, byShown };
  known.set(source, read);
  return read;
}

/** The same at each reading, so that what was typed for it and not saved is found again. */
function idFor(looks: string, place: number, { byId }: Drawing): string {
  let hash = place;
  for (let index = 0; index < looks.length; index++)
    hash = (Math.imul(hash, 31) + looks.charCodeAt(index)) >>> 0;
  for (; ; hash++) {
    const id = `vlm-${(hash % 36 ** 6).toString(36).padStart(6, "0")}`;
    if (!byId.has(id)) return id;
  }
}
