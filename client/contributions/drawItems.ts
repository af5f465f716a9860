import { makeScope, type Scope } from "../core/scope.ts";
import { type Annotation, annotations } from "./annotations.ts";
import { layOverScore } from "./scoreLayer.ts";

/**
 * Shows each annotation of one kind as an element over the score, and draws anew only what has changed. The scope ends
 * with the element. The answer finds it by the annotation's id.
 */
export function drawItems<Item extends Annotation>(
  isOne: (item: Annotation) => item is Item,
  make: (item: Item, scope: Scope) => HTMLElement,
): (id: string) => HTMLElement | undefined {
  const drawn = new Map<string, { readonly element: HTMLElement; readonly scope: Scope }>();

  annotations.onChange((ids) => {
    for (const id of ids) {
      const before = drawn.get(id);
      drawn.delete(id);
      const item = annotations.get(id);
      if (item && isOne(item)) {
        const scope = makeScope();
        try {
          const element = make(item, scope);
          layOverScore(element);
          drawn.set(id, { element, scope });
        } catch (error) {
          // Old files and other programs leave things out. The rest shows all the same.
          console.error(`[annotations] "${id}" cannot be drawn:`, error);
        }
      }
      before?.element.remove();
      before?.scope.dispose();
    }
  });
  return (id) => drawn.get(id)?.element;
}
