import { publishFields } from "../core/pageGlobals.ts";

/** An element that performers can drag, and how far it is now from where it is drawn. */
export interface DraggableElement {
  readonly el: Element;
  dx: number;
  dy: number;
}

export interface DragState {
  /** By element id; unset for a score without draggable elements. */
  _dragRegistry: Map<string, DraggableElement> | undefined;
}

export const drag: DragState = { _dragRegistry: undefined };

/**
 * Drawings that move with an element, each with the transform it has while the element is at home. Whoever
 * drags the element puts its displacement before that.
 */
export const dragCompanions = new WeakMap<Element, Map<SVGGElement, string>>();

publishFields(drag, "_dragRegistry");
