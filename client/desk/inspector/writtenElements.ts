import { type DrawingSource, sourceOf } from "../../score/drawingSource.ts";
import { isCueId, writtenCue } from "../../score/macros/writtenCue.ts";
import { parseScore } from "../../score/mountScore.ts";

/** An element as the drawing's file holds it. */
export interface WrittenElement {
  readonly id: string;
  readonly cue: string;
  /** In older scores the id itself is the cue text. */
  readonly isCueInId: boolean;
  /** Several elements of one id cannot be told apart when one of them is saved. */
  readonly isAmbiguous: boolean;
}

const known = new WeakMap<DrawingSource, ReadonlyMap<string, WrittenElement>>();

/** The one that an element on the screen was made from; null for pictures of sounds and the like, and without an id. */
export function writtenElementOf(element: Element, drawing: Element): WrittenElement | null {
  const source = sourceOf(drawing);
  if (!source) return null;
  const written = known.get(source) ?? readElements(source);
  known.set(source, written);
  const id = element.getAttribute("data-velmora-diskid") ?? element.id;
  // Where another drawing had taken the id, it has an ending here.
  return written.get(id) ?? written.get(id.replace(/__[a-z0-9]+$/, "")) ?? null;
}

function readElements({ text }: DrawingSource): ReadonlyMap<string, WrittenElement> {
  const elements = new Map<string, WrittenElement>();
  for (const element of parseScore(text).querySelectorAll("[id]")) {
    const { id } = element;
    const isCueInId = !element.hasAttribute("data-velmora") && isCueId(id);
    elements.set(id, { id, cue: writtenCue(element), isCueInId, isAmbiguous: elements.has(id) });
  }
  return elements;
}
