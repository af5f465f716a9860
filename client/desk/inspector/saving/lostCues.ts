import { reasonOf } from "../../../core/askServer.ts";
import { sourceOf } from "../../../score/drawingSource.ts";
import { button } from "../../../ui/dialogCard.ts";
import { openNoticeBar, showNotice } from "../../../ui/noticeBar.ts";
import { type WrittenElement, writtenElementOf } from "../choosing/writtenElements.ts";
import { shownDrawing } from "../scoreTool.ts";
import { catchUp, saveCue } from "./saveCue.ts";
import { forgetSavedCue, savedCuesOf } from "./savedCues.ts";

/**
 * A drawing program that had the score open before cues were saved here writes its own, older state over them. Whoever
 * has saved them is told, and can save them again.
 */
const BAR = "velmora-lost-cues";

interface LostCue {
  readonly written: WrittenElement;
  readonly cue: string;
}

export function tellLostCues(): void {
  document.getElementById(BAR)?.remove();
  const drawing = shownDrawing();
  const file = sourceOf(drawing)?.file;
  const lost = drawing ? findLostCues(drawing) : [];
  if (!drawing || !file || lost.length === 0) return;

  const leave = button("Leave it so", () => {
    for (const { written } of lost) forgetSavedCue(file, written.key);
    notice?.bar.remove();
  });
  const again = button("Save again", () => void saveAgain(drawing, lost), {
    class: "button button--primary",
  });
  const notice = openNoticeBar(BAR, [leave, again]);
  if (!notice) return;
  const [what, have] = lost.length === 1 ? ["A cue", "has"] : [`${lost.length} cues`, "have"];
  notice.message.textContent = `${what} that you saved here ${have} been written over, most likely by a drawing program that still had the older score open.`;
}

function findLostCues(drawing: Element): LostCue[] {
  const source = sourceOf(drawing);
  const savedCueOf = savedCuesOf(source?.file ?? "");
  const lost = new Map<string, LostCue>();
  for (const element of source?.elements ?? []) {
    const written = writtenElementOf(element, drawing);
    if (!written) continue;
    const saved = savedCueOf(written.key);
    if (saved?.former.includes(written.cue)) lost.set(written.key, { written, cue: saved.cue });
  }
  return [...lost.values()];
}

async function saveAgain(drawing: Element, lost: readonly LostCue[]): Promise<void> {
  document.getElementById(BAR)?.remove();
  try {
    for (const { written, cue } of lost) await saveCue(drawing, written, cue);
    showNotice("Saved. Open the score anew in your drawing program before you go on there.");
  } catch (error) {
    showNotice(`Not saved: ${reasonOf(error)}`);
  }
  await catchUp(drawing);
}
