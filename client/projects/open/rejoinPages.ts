import { readMessage, writeMessage } from "../../../common/messages.ts";
import { tabStorage } from "../../core/storage.ts";
import { handleViewNav } from "../../cues/pages/followViewNav.ts";
import { project } from "../../state/project.ts";
import { transport } from "../../state/transport.ts";
import { isOwnPageView, pageTurner } from "../../transport/pages/pages.ts";

/**
 * The room announces its pages once. A screen that is reloaded among them, as after each save of the score, keeps
 * what it was told for its next start, and turns on with the others.
 */
const KEY = "velmora_roomPages";

interface Kept {
  readonly project: string | undefined;
  /** As they came from the room. */
  readonly frames: readonly string[];
}

/** Goes on with the room's pages after a reload. Answers whether there were any. */
export function rejoinPages(): boolean {
  const kept = JSON.parse(tabStorage.get(KEY) ?? "null") as Kept | null;
  tabStorage.set(KEY, null);
  // A room that plays has left its pages meanwhile.
  if (kept?.project !== project.currentProject || transport.isPlaying) return false;
  for (const frame of kept?.frames ?? []) {
    const { message } = readMessage(frame);
    if (message?.type === "view_nav") handleViewNav(message);
  }
  return kept !== null;
}

export function keepRoomPages(): void {
  const pages = isOwnPageView() ? null : pageTurner.recount();
  if (!pages) return;
  const frames = [
    writeMessage("view_nav", { kind: "page", ...pages.plan }),
    ...pages.skips.map((skip) => writeMessage("view_nav", { kind: "skip", ...skip })),
  ];
  tabStorage.set(KEY, JSON.stringify({ project: project.currentProject, frames } satisfies Kept));
}

addEventListener("pagehide", keepRoomPages);
