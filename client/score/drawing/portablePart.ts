import { drawingOf } from "../worldCoords.ts";
import { keepInheritedLook } from "./inheritedLook.ts";
import { giveNewIds, keepReferencesApart } from "./ownIds.ts";
import { renameKeyframes } from "./ownKeyframes.ts";
import { keepFollowingRules } from "./ownRules.ts";
import { referencesIn } from "./references.ts";

/** Part of a drawing, or a whole one, that looks the same wherever a copy of it is shown. */
export interface PortablePart<Part extends SVGElement> {
  readonly template: Part;
  /** The rules that it follows and what they and it refer to. Each drawing that shows copies holds them once. */
  readonly needs: SVGDefsElement;
}

/** By each element of a copy, the one that was drawn: in a drawing on the screen, or in a file that was only read. */
const originals = new WeakMap<Element, WeakRef<Element>>();

/** What an element was copied from; itself for one that is no copy. */
export function originalOf(element: Element): Element | undefined {
  const original = originals.get(element);
  return original ? original.deref() : element;
}

function copyOf<Part extends SVGElement>(part: Part): Part {
  const copy = document.importNode(part, true);
  const copied = [copy, ...copy.querySelectorAll("*")];
  for (const [at, each] of [part, ...part.querySelectorAll("*")].entries())
    originals.set(copied[at]!, originals.get(each) ?? new WeakRef(each));
  return copy;
}

export function makePortable<Part extends SVGElement>(part: Part): PortablePart<Part> {
  const template = copyOf(part);
  for (const style of template.querySelectorAll("style")) style.remove();
  if (part.parentElement) keepInheritedLook(template, part.parentElement);
  const needs = document.createElementNS("http://www.w3.org/2000/svg", "defs");
  needs.append(...Array.from(findNeeds([part], part.closest("svg") ?? part), (need) => need.cloneNode(true)));
  for (const element of [template, needs]) keepFollowingRules(element, part);
  // They are there to be referred to: as elements of the score they would be there twice.
  for (const cued of needs.querySelectorAll("[data-velmora]")) cued.removeAttribute("data-velmora");
  needs.id = "needs";
  giveNewIds([needs, ...needs.querySelectorAll("[id]")], [template, needs].flatMap(referencesIn));
  renameKeyframes([template, needs]);
  return { template, needs };
}

/** A copy for the drawing that holds the place, ready to be put there. */
export function copyFor<Part extends SVGElement>(
  place: Element,
  { template, needs }: PortablePart<Part>,
): Part {
  const copy = copyOf(template);
  const drawing = drawingOf(place);
  if (needs.hasChildNodes() && !drawing?.querySelector(`#${needs.id}`)) {
    drawing?.append(document.importNode(needs, true));
  }
  keepReferencesApart(copy);
  standing.set(place, copy);
  return copy;
}

/** What is shown in the places of others. */
const standing = new WeakMap<Element, Element>();

/** The copy that an element has made way for; undefined for any other. */
export const standsFor = (element: Element): Element | undefined => standing.get(element);

/** The drawing's style sheets, and all that these or the parts refer to without holding it. */
export function findNeeds(parts: readonly Element[], drawing: Element): Set<Element> {
  const needs = new Set<Element>(drawing.querySelectorAll("style"));
  // What is found is searched in its turn.
  for (const from of [...parts, ...needs]) follow(from);
  return needs;

  function follow(from: Element): void {
    for (const id of referencesIn(from).flatMap(({ ids }) => ids)) {
      const found = drawing.querySelector(`#${CSS.escape(id)}`);
      if (!found || needs.has(found) || from.contains(found)) continue;
      needs.add(found);
      follow(found);
    }
  }
}
