import { isFiredByAll } from "../../engine/cueRegistry.ts";
import { defineCue } from "../../engine/defineCue.ts";
import type { CueNav } from "../../parser/ast.ts";
import { pageView } from "../../state/pageView.ts";
import { jumpToRehearsalMark } from "../../transport/jumps/transportNav.ts";
import { broadcastViewNav, runViewNav } from "../../transport/jumps/viewNav.ts";
import { isStandingStill, newPageSchedule } from "../../transport/pages/pages.ts";
import { leaveRoomPages, returnToScrollingScore } from "../../transport/pages/returnToScore.ts";
import { type CountedJump, pausePlayback, startPlayback } from "../../transport/playback.ts";
import { onPlayState } from "../../transport/playState.ts";
import { endNotice, showNotice } from "../../ui/noticeBar.ts";
import { countPass } from "./navPasses.ts";
import { handlePageCue } from "./pageCue.ts";

/** Takes the score or the screen elsewhere: `nav(scroll@B)`, `nav(jump@B, repeats:3)`, `nav(intro)`. */
function handleNavCue(cue: CueNav, { isOwnView = false, stood = false, isMet = false }): void {
  const counted = countPass(cue);
  if (!counted) return;
  const { action, target } = cue;
  switch (action) {
    case "scroll":
    case "scrollPaused":
      if (!isOwnView) goTo(target, counted);
      returnToScore(isOwnView, action === "scrollPaused");
      break;
    case "jump":
      goTo(target, counted);
      // What the playhead meets with a jump is shown at its target: a page, too.
      if (!isMet) leaveRoomPages();
      break;
    default:
      void handlePageCue(
        { pattern: { type: "Literal", value: action }, onCompletion: null, stood },
        newPageSchedule(),
        isOwnView,
      );
  }
}

function goTo(target: string | null, counted: CountedJump): void {
  if (target !== null) jumpToRehearsalMark(target, { fromCue: true, ...counted });
}

function returnToScore(local: boolean, paused: boolean): void {
  if (pageView.pageState.mode === "page")
    returnToScrollingScore({ local, score: paused ? "stands" : "plays" });
  else if (paused) pausePlayback();
  else startPlayback();
  if (paused && !local) showNotice(WAITING);
}

/** Else it looks as if somebody had pressed Pause, or as if the score had stopped for good. */
const WAITING = "The score waits here until somebody presses Play.";
onPlayState((playing) => {
  if (playing) endNotice(WAITING);
});

defineCue("cueNav", {
  fire(cue, firing) {
    const { isRemote, isOwnView } = firing;
    const stood = !isFiredByAll(firing) && isStandingStill();
    if (!isRemote && !isOwnView && !isFiredByAll(firing)) {
      const { action, target, uid, params } = cue;
      broadcastViewNav({ kind: "nav", action, target, uid, params, stood }, firing.element);
    }
    runViewNav(() => handleNavCue(cue, { isOwnView, stood, isMet: !isRemote && isFiredByAll(firing) }));
  },
});
