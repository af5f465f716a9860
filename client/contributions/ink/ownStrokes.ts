import { annotations } from "../annotations.ts";
import { ownAuthor } from "../lists/ownAuthor.ts";

/** Removes the last stroke that this performer has drawn, whatever came after it; false when there is none. */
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
