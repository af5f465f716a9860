import type { Scope } from "../core/scope.ts";
import { drawingScope } from "../state/project.ts";

/**
 * For a store that is filled by the score now mounted and emptied with it. The answer is called at each
 * entry; the clean-up runs once for each drawing.
 */
export function clearWithDrawing(cleanup: () => void): () => void {
  let joined: Scope | null = null;
  return () => {
    const scope = drawingScope();
    if (!scope || scope === joined) return;
    joined = scope;
    scope.add(cleanup);
  };
}
