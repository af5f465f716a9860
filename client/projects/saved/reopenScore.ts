import { makeListeners } from "../../core/listeners.ts";
import { makeScope } from "../../core/scope.ts";
import { hasExtensions } from "../../files/projectExtensions.ts";
import { isPageHeld } from "../../state/heldPage.ts";
import { drawingScope, project } from "../../state/project.ts";
import { isAnyOpen } from "../../ui/escape.ts";
import { openNoticeBar } from "../../ui/noticeBar.ts";
import { areHandsAtWork } from "../../ui/pressedPointers.ts";

const LOOK_MS = 200;
/** Nobody needs to read of a shorter wait. */
const SHORT_MS = 700;
const NOTICE = "new-drawing";

let reopen = () => location.reload();

export function registerReopening(reopenProject: () => void): void {
  reopen = reopenProject;
}

const arriving = makeListeners<[]>("[project] Something stays in the way of the new drawing:");

/** Called when a new drawing is there, by whom it need not wait for. */
export const onNewDrawing = arriving.add;

const reopening = makeListeners("[project] Something will not outlast the reload:");

/** Called when this screen is about to open its score anew. */
export const onReopening = reopening.add;

/** A project's own scripts are loaded once a page: they take the whole page with them, and all that is open there. */
export const takesPage = (): boolean => !project.currentProject || hasExtensions(project.currentProject);

/** At once, since somebody at this screen waits for it. */
export function reopenScore(): void {
  reopening.tell();
  reopen();
}

/** Once nobody at this screen would lose anything by it. */
export function reopenWhenFree(): void {
  whenFree(() => wouldEndInDrawing() || (takesPage() && wouldEndWithPage()), reopenScore);
}

/**
 * What is being written beside the score goes on in the next drawing. What the playhead meets while one opens is played
 * after that, if no other comes between.
 */
const wouldEndInDrawing = () =>
  !project._projectLoaded || areHandsAtWork() || isAnyOpen("selection", "popup");
const wouldEndWithPage = () => isPageHeld() || isAnyOpen("mode", "panel", "substate");

/** Shows a new drawing as soon as nothing stands in its way, and says until then that it is there. */
export function whenFree(isBusy: () => boolean, show: () => void): void {
  arriving.tell();
  const waiting = drawingScope()?.child() ?? makeScope();
  const since = performance.now();
  const look = () => {
    if (!isBusy()) {
      waiting.dispose();
      show();
    } else if (performance.now() - since > SHORT_MS) tellWaiting();
  };
  const timer = setInterval(look, LOOK_MS);
  waiting.add(() => {
    clearInterval(timer);
    document.getElementById(NOTICE)?.remove();
  });
  look();
}

function tellWaiting(): void {
  openNoticeBar(NOTICE, [])?.message.append(
    "A new drawing is ready. It comes as soon as nothing is open, chosen or moved here any more.",
  );
}
