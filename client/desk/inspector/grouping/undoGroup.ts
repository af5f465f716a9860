import { askServer, reasonOf } from "../../../core/askServer.ts";
import { makeListeners } from "../../../core/listeners.ts";
import { tabStorage } from "../../../core/storage.ts";
import { localProjectFS } from "../../../files/localProjectFS.ts";
import { showSavedDrawing } from "../../../projects/saved/scoreWatcher.ts";
import { onTakenUp } from "../../../projects/saved/takeUpSave.ts";
import { scoreDrawing } from "../../../state/geometry.ts";
import { project } from "../../../state/project.ts";
import { onProject } from "../../../state/projectLife.ts";
import { button } from "../../../ui/dialogCard.ts";
import { openNoticeBar, showNotice } from "../../../ui/noticeBar.ts";

/** The score as it was before elements were grouped, for when the group is on the screen. */
const KEY = "velmora_grouped";
const BAR = "velmora-undo-group";

interface Grouping {
  readonly project: string;
  readonly group: string;
  /** Which of the score's versions is to come back. */
  readonly file: string;
}

interface Version {
  readonly file: string;
}

const routeOf = (name: string) => `/api/versions/${encodeURIComponent(name)}`;

async function newestVersion(name: string): Promise<string | undefined> {
  const { versions } = await askServer<{ versions: readonly Version[] }>(routeOf(name));
  return versions[0]?.file;
}

/** Called before elements are grouped. The server keeps versions of the score alone, and of no folder on this machine. */
export async function keepUngrouped(drawingFile: string | undefined, group: string): Promise<void> {
  const name = project.currentProject ?? "";
  if (drawingFile !== "score.svg" || localProjectFS.isActiveForProject(name)) return;
  await askServer(`${routeOf(name)}/snapshot`, { label: `before ${group}` });
  const file = await newestVersion(name);
  if (file) tabStorage.set(KEY, JSON.stringify({ project: name, group, file } satisfies Grouping));
}

async function offerUndo(): Promise<void> {
  document.getElementById(BAR)?.remove();
  const noted = tabStorage.get(KEY);
  tabStorage.set(KEY, null);
  if (!noted) return;
  const grouping: Grouping = JSON.parse(noted);
  if (grouping.project !== project.currentProject || !isShown(grouping.group)) return;
  const latest = await newestVersion(grouping.project);
  const leave = () => notice?.bar.remove();
  const undo = () => {
    leave();
    void ungroup(grouping, latest);
  };
  const notice = openNoticeBar(BAR, [
    button("Undo", undo),
    button("Keep it", leave, { class: "button button--primary" }),
  ]);
  if (!notice) return;
  notice.message.textContent = `“${grouping.group}” is a group now.`;
  // A drawing program may save an older drawing over it.
  const unwatch = onTakenUp(() => {
    if (!isShown(grouping.group)) leave();
    if (!notice.bar.isConnected) unwatch();
  });
}

function isShown(group: string): boolean {
  return Boolean(scoreDrawing()?.querySelector(`#${CSS.escape(group)}`));
}

const undone = makeListeners("[inspector] That a group was undone was not heard:");
/** Called once it is gone from the drawing on this screen. */
export const onUngrouped = undone.add;

/** Takes a group back, unless somebody has changed the score since: that would be lost with it. */
async function ungroup({ project: name, group, file }: Grouping, latest: string | undefined): Promise<void> {
  try {
    if ((await newestVersion(name)) !== latest) {
      showNotice(
        "The score has been changed since, so nothing is undone. File, Score Versions… has what was before.",
      );
      return;
    }
    await askServer(`${routeOf(name)}/restore`, { file });
    await showSavedDrawing();
    undone.tell();
  } catch (error) {
    showNotice(`“${group}” is still there: ${reasonOf(error)}`);
  }
}

onProject("playable", offerUndo);
onTakenUp(() => {
  // Its elements may have been given names before.
  const { group }: Partial<Grouping> = JSON.parse(tabStorage.get(KEY) ?? "{}");
  if (group && isShown(group)) void offerUndo();
});
