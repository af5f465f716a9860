import { publish } from "../../core/pageGlobals.ts";
import { geometry } from "../../state/geometry.ts";
import { endView, pageView } from "../../state/pageView.ts";
import { project } from "../../state/project.ts";
import { onProject } from "../../state/projectLife.ts";
import { onRelocate } from "../jumps/relocate.ts";
import { broadcastViewNav } from "../jumps/viewNav.ts";
import { pausePlayback, startPlayback } from "../playback.ts";
import { atThisMoment } from "../room/tellRoom.ts";
import { releasePageCues } from "./mountPage.ts";
import { fadeOverlay, isPageTimed, keepOverlay, setPageInURL } from "./pageOverlay.ts";
import { isOwnPageView, leavePages, pageTurner, skipPageForAll } from "./pages.ts";

export interface ReturnOptions {
  /** Only this screen returns; the room's pages and its transport stay as they are. */
  readonly local?: boolean;
  /** The room stands still where the score comes back. */
  readonly paused?: boolean;
}

/** Somebody who returns once more while the page fades does not undo that. */
let staysPaused = false;

/** Leaves the pages for the scrolling score, with the whole room unless told otherwise, and plays on there. */
export function returnToScrollingScore({ local = false, paused = false }: ReturnOptions = {}): void {
  if (!project.scrollModeAvailable) {
    console.warn("[cuePage] Cannot return to scroll — no score.svg loaded (pure page mode).");
    return;
  }
  endView();
  const isPage = pageView.pageState.mode === "page";
  if (!local && isPage) broadcastViewNav({ kind: "return" });
  const leavesTransport = local || isOwnPageView();
  staysPaused ||= paused;
  leavePages();
  const goOn = atThisMoment(() => {
    const isPaused = staysPaused;
    staysPaused = false;
    clearPage();
    if (leavesTransport) return;
    if (isPaused) pausePlayback();
    else startPlayback();
  });
  fadeOverlay(goOn);
}

/**
 * One step on from a page: to the next one while its seconds run, else back to the score. With `local`, for this
 * screen alone.
 */
export function turnPage({ local = false }: Pick<ReturnOptions, "local"> = {}): void {
  if (!isPageTimed()) returnToScrollingScore({ local });
  else if (local) pageTurner.skipForMe();
  else skipPageForAll();
}

function clearPage(): void {
  removePage();
  setPageInURL("");
}

function removePage(): void {
  releasePageCues();
  document.getElementById("singlePage-container")?.classList.add("hidden");
  document.getElementById("singlePage-content")?.replaceChildren();
  keepOverlay();
  geometry.isPageOverlay = false;
  pageView.pageState = { mode: "scroll", current: null };
}

onRelocate(({ cause }) => {
  const isRoomPage = pageView.pageState.mode === "page" && !isOwnPageView();
  // Else the score would begin unseen, under pages that turn on.
  if (cause === "rewind" && isRoomPage && project.scrollModeAvailable)
    returnToScrollingScore({ local: true });
});
onProject("opening", removePage);
publish({ returnToScrollingScore });
