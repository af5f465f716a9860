/*
 * Shows a notice about edits that an older copy has undone, and carries out what the user decides:
 * leave them, or save again those that can be. Where an edit is gone or was drawn, it first looks
 * for a stored version of the score, whose time goes into the message.
 */
import { VERSION_REASONS } from "../../../../common/versionReasons.ts";
import { askServer, reasonOf } from "../../../core/askServer.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import type { SavedEdit } from "../../../parser/edits/savedEdits.ts";
import { showSavedDrawing } from "../../../projects/saved/scoreWatcher.ts";
import type { ScoreVersion } from "../../../projects/upkeep/versionRows.ts";
import { versionTime } from "../../../projects/upkeep/versionTime.ts";
import type { DrawingSource } from "../../../score/drawingSource.ts";
import { project } from "../../../state/project.ts";
import { giveWayToMusic } from "../../../transport/giveWayToMusic.ts";
import { button } from "../../../ui/dialogCard.ts";
import { openNoticeBar, showNotice } from "../../../ui/noticeBar.ts";
import { LOST_EDITS, leaveLostEdits, saveLostAgain } from "./savedEdits.ts";
import { tellLost } from "./tellLost.ts";

/**
 * A drawing program that had the score open before something was saved here writes its own, older state over it. Whoever
 * has the score open is told, and can save it again.
 */
export async function offerLostEdits(source: DrawingSource, lost: readonly SavedEdit[]): Promise<void> {
  const needsVersion = lost.some((one) => one.lost === "gone" || one.isDrawn);
  const version = needsVersion ? await versionWith(source.file) : null;
  // Stands after the wait for the version. From here to the opening of the new bar nothing is
  // awaited, so two overlapping calls cannot leave two bars.
  document.getElementById(LOST_EDITS)?.remove();
  // Wraps either decision: the bar goes at once, and a failure is told in a notice of its own. The
  // bar is read only on a press, when it has long been assigned.
  const decide = (how: () => Promise<void>) => () => {
    notice?.bar.remove();
    how().catch((error) => showNotice(`Not saved: ${reasonOf(error)}`));
  };
  const leave = button(
    "Leave it so",
    decide(() => leaveLostEdits(source)),
  );
  const again = button(
    "Save again",
    decide(() => saveAgain(source)),
    { class: "button button--primary" },
  );
  // With nothing but edits that cannot be repeated, saving again would do nothing, so only leaving
  // is offered.
  const canAny = lost.some((one) => one.lost === "again");
  const notice = openNoticeBar(LOST_EDITS, canAny ? [leave, again] : [leave]);
  if (!notice) return;
  giveWayToMusic(notice.bar);
  notice.message.textContent = tellLost(lost, version && versionTime(version.ts, Date.now()));
}

async function saveAgain({ file }: DrawingSource): Promise<void> {
  // The file has to be written before the drawing is shown anew; if writing throws, neither the
  // reload nor the success notice follows.
  await saveLostAgain(file);
  await showSavedDrawing();
  showNotice("Saved. Open the score anew in your drawing program before you go on there.");
}

/** The server keeps versions of the score alone, and none of what lies in a folder on this machine. */
async function versionWith(file: string): Promise<ScoreVersion | null> {
  const name = project.currentProject ?? "";
  if (file !== "score.svg" || localProjectFS.isActiveForProject(name)) return null;
  const { versions } = await askServer<{ versions: readonly ScoreVersion[] }>(
    `/api/versions/${encodeURIComponent(name)}`,
  );
  const reasons: readonly string[] = [VERSION_REASONS.writtenOver, VERSION_REASONS.cuesGone];
  // Takes the first match in the server's order. A version without a label counts as an empty one
  // instead of breaking the search.
  return versions.find(({ label = "" }) => reasons.includes(label)) ?? null;
}
