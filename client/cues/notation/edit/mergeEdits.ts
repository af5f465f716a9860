import { redoWriting } from "../create/redoWriting.ts";
import { type NotationSavedEntry, readEdits } from "../savedEdits.ts";
import { layOwnChanges } from "./ownChanges.ts";

/** What has become of a notation's edits `before`, when both this page and others have gone on from them. */
export function mergeEdits(
  before: NotationSavedEntry | undefined,
  mine: NotationSavedEntry | undefined,
  theirs: NotationSavedEntry | undefined,
): NotationSavedEntry | undefined {
  if (mine?.written && theirs?.written) return redoWriting(before, mine, theirs);
  // A staff that somebody else has deleted stays so.
  if (before?.written && !theirs?.written) return undefined;
  const merged = layOwnChanges(before, mine, theirs);
  return merged === undefined ? undefined : readEdits(merged);
}
