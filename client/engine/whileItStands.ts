import { makeScope, type Scope } from "../core/scope.ts";
import { cuesIn } from "../parser/cueId.ts";
import { scopeOf } from "../state/cueScope.ts";
import { drawingScope } from "../state/project.ts";
import { cueTextOf } from "./cueText.ts";
import type { FoundCue } from "./defineCue.ts";

/** What cues have begun that still stand in the drawing, by element and by the cue's text. */
const standing = new WeakMap<Element, Map<string, Scope>>();

/**
 * For what a cue does to the page as its score opens, such as hiding a panel. A later reading that finds the same text on
 * the element begins nothing anew, whatever hands have made of it since; once the text is another or gone, the scope ends.
 */
export function whileItStands(
  { element, expression }: Pick<FoundCue, "element" | "expression">,
  begin: (scope: Scope) => void,
): void {
  const known = standing.get(element) ?? new Map<string, Scope>();
  standing.set(element, known);
  const scope = known.get(expression) ?? drawingScope()?.child() ?? makeScope();
  // In a microtask: the element has been read anew by then, and what its next cue has done is not undone in between.
  scopeOf(element).add(() => queueMicrotask(() => isStanding(element, expression) || scope.dispose()));
  if (known.has(expression)) return;
  known.set(expression, scope);
  scope.add(() => known.delete(expression));
  begin(scope);
}

function isStanding(element: Element, expression: string): boolean {
  return element.isConnected && cuesIn(cueTextOf(element)).includes(expression);
}
