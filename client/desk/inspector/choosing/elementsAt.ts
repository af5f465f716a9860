import { isRendered } from "../../../score/isRendered.ts";
import { patternHostOf } from "../../../score/macros/preProcessPattern.ts";
import type { PointerPlace } from "../../../ui/drag.ts";
import { seenFor } from "./seenFor.ts";
import { writtenElementOf } from "./writtenElements.ts";

/** Screen pixels that a finger may miss a cue by. */
const REACH = 8;

const CARRIES_CUE = "[data-velmora], [data-velmora-propagate-id]";

/**
 * What one may mean by a press: first the elements with cues, from the smallest to the largest, then the others, from
 * the top down. Sounds, labels and buttons have pictures that lie over their elements; these are looked through.
 */
export function elementsAt({ clientX: x, clientY: y }: PointerPlace, drawing: Element): Element[] {
  const carriers = [...drawing.querySelectorAll(CARRIES_CUE)].flatMap((element) => {
    const near = [element, seenFor(element)]
      .map((each) => each.getBoundingClientRect())
      .filter(
        ({ left, right, top, bottom }) =>
          x >= left - REACH && x <= right + REACH && y >= top - REACH && y <= bottom + REACH,
      );
    const area = Math.min(...near.map(({ width, height }) => width * height));
    return near.length > 0 && isRendered(element) ? [{ element, area }] : [];
  });
  const bySize = carriers.sort((one, other) => one.area - other.area).map(({ element }) => element);
  const hit = document.elementsFromPoint(x, y).filter((element) => element !== drawing);
  const drawn = hit
    .map((element) => element.closest("text") ?? element)
    .filter((element) => drawing.contains(element) && writtenElementOf(element, drawing));
  const groups = drawn.flatMap(groupsAround).filter((group) => writtenElementOf(group, drawing));
  const found = new Set([...bySize, ...drawn, ...groups].map((element) => ownerOf(element, drawing)));
  return [...found].filter((element) => element !== drawing);
}

/**
 * The members of a group have their cues from the group, and the objects of a pattern from the shape that it fills. A
 * group within a group may have its template from the outer one.
 */
function ownerOf(element: Element, drawing: Element): Element {
  const member = element.closest("[data-velmora-propagate-child]");
  const group = member?.parentElement?.closest("[data-velmora-propagate-id]");
  if (!group) return patternHostOf(element) ?? element;
  const owner = patternHostOf(group) ?? group;
  return writtenElementOf(owner, drawing)?.cue ? owner : ownerOf(owner, drawing);
}

/** A cue can also be given to all of a group, but not to a layer. */
function groupsAround(element: Element): Element[] {
  const group = element.parentElement?.closest("g");
  if (!group || group.getAttribute("inkscape:groupmode") === "layer") return [];
  return [group, ...groupsAround(group)];
}
