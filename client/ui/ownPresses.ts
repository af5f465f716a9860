import type { Scope } from "../core/scope.ts";

/** Marks what has a use of its own for presses, for the style sheet as well: "1" is clicked, "drag" is moved. */
const MARK = "data-cue-clickable";

type Use = "1" | "drag";

const uses = new WeakMap<Element, Use[]>();

/** Keeps the presses on an area from the score's gestures until the scope ends. */
export function keepPresses(area: Element, scope: Scope, use: Use): void {
  const known = uses.get(area) ?? [];
  uses.set(area, known);
  known.push(use);
  mark(area, known);
  scope.add(() => {
    known.splice(known.indexOf(use), 1);
    mark(area, known);
  });
}

export function keepsPresses(target: Element): boolean {
  return target.closest(`[${MARK}]`) !== null;
}

function mark(area: Element, known: readonly Use[]): void {
  if (known.length > 0) area.setAttribute(MARK, [...new Set(known)].join(" "));
  else area.removeAttribute(MARK);
}
