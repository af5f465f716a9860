/*
 * Compares the cues on record as saved with those that stand in the drawing, and shows a notice
 * when some were written over. The notice either lets them go or writes them into the file again,
 * after which the screen catches up with the file.
 */
import { isWrittenOver, type SavedCues } from "../../../../common/drawing/savedCues.ts";
import { reasonOf } from "../../../core/askServer.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { giveWayToMusic } from "../../../transport/giveWayToMusic.ts";
import { button } from "../../../ui/dialogCard.ts";
import { openNoticeBar, showNotice } from "../../../ui/noticeBar.ts";
import { type WrittenElement, writtenElementOf } from "../choosing/writtenElements.ts";
import { shownDrawing } from "../shownDrawing.ts";
import { catchUp, saveCue } from "./saveCue.ts";
import { LOST_CUES, leaveLostCues } from "./savedCues.ts";

/**
 * Pairs the element as it is written now with the cue text that was saved for it and is to come
 * back.
 */
interface LostCue {
  readonly written: WrittenElement;
  readonly cue: string;
}

/**
 * A drawing program that had the score open before cues were saved here writes its own, older state over them. Whoever
 * has the score open is told, and can save them again.
 */
export function tellLostCues(saved: SavedCues): void {
  // Goes before the early return, so a call that finds nothing lost also clears an outdated
  // notice.
  document.getElementById(LOST_CUES)?.remove();
  const drawing = shownDrawing();
  const file = sourceOf(drawing)?.file;
  const lost = drawing ? findLostCues(drawing, saved) : [];
  if (!drawing || !file || lost.length === 0) return;

  const leave = button("Leave it so", () => {
    notice?.bar.remove();
    const keys = lost.map(({ written }) => written.key);
    leaveLostCues(file, keys).catch((error) => showNotice(reasonOf(error)));
  });
  const again = button("Save again", () => void saveAgain(drawing, lost), {
    class: "button button--primary",
  });
  const notice = openNoticeBar(LOST_CUES, [leave, again]);
  if (!notice) return;
  giveWayToMusic(notice.bar);
  const [what, have] = lost.length === 1 ? ["A cue", "has"] : [`${lost.length} cues`, "have"];
  notice.message.textContent = `${what} saved in this score ${have} been written over, most likely by a drawing program that still had the older score open.`;
}

function findLostCues(drawing: Element, saved: SavedCues): LostCue[] {
  // Keyed by element, so two elements with the same key count as one lost cue.
  const lost = new Map<string, LostCue>();
  for (const element of sourceOf(drawing)?.elements ?? []) {
    const written = writtenElementOf(element, drawing);
    const known = written && saved[written.key];
    if (known && isWrittenOver(known, written.cue)) lost.set(written.key, { written, cue: known.cue });
  }
  return [...lost.values()];
}

async function saveAgain(drawing: Element, lost: readonly LostCue[]): Promise<void> {
  document.getElementById(LOST_CUES)?.remove();
  try {
    // One save at a time: if the second of three throws, the first stays written and the third is
    // not tried.
    for (const { written, cue } of lost) await saveCue(drawing, written, cue);
    showNotice("Saved. Open the score anew in your drawing program before you go on there.");
  } catch (error) {
    showNotice(`Not saved: ${reasonOf(error)}`);
  }
  // Runs after a failure as well, since some cues may have reached the file before it.
  await catchUp(drawing);
}
