import { annotations } from "../annotations.ts";
import { ownAuthor } from "../lists/ownAuthor.ts";

/**
 * Takes back the last stroke that this performer has drawn, wherever it is; false when there is none. One too many
 * comes back by the edit mode's undo, once the pen is down.
 */
export function undoLastStroke(): boolean {
  const last = ownStrokes().at(-1);
  if (last) annotations.batch(() => annotations.remove(last.id));
  return last !== undefined;
}

/** Removes all ink that nobody else sees. */
export function clearLocalStrokes(): void {
  annotations.batch(() => {
    for (const { id, scope } of ownStrokes()) if (scope === "local") annotations.remove(id);
  });
}

function ownStrokes() {
  const me = ownAuthor().id;
  return annotations.items().filter(({ kind, author }) => kind === "stroke" && author?.id === me);
}
