/*
 * Looks up the file behind the drawing on show, matches that file's drafts to elements of the
 * drawing, and shows one notice with the number of matches and the words of the first.
 */
import { sourceOf } from "../../../score/drawingSource.ts";
import { inWords } from "../../../score/drawnName.ts";
import { showNotice } from "../../../ui/noticeBar.ts";
import { findByKey } from "../choosing/writtenElements.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { draftedIn } from "./drafts.ts";

/** Reminds whoever lays down the editor of cues that are not saved. */
export function tellDrafts(): void {
  const drawing = shownDrawing();
  const file = sourceOf(drawing)?.file;
  if (!drawing || !file) return;
  // A key that finds no element in this drawing drops out here, so the count covers just cues that
  // can be found.
  const unsaved = draftedIn(file).flatMap((key) => findByKey(drawing, key) ?? []);
  const [first] = unsaved;
  if (!first) return;
  showNotice(
    unsaved.length === 1
      ? `The cue of ${inWords(first)} is not saved yet. The cue editor keeps it for you.`
      : `${unsaved.length} cues are not saved yet, such as that of ${inWords(first)}. The cue editor keeps them for you.`,
  );
}
