import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { elementOfName } from "../../score/sharedElement.ts";
import { pageView } from "../../state/pageView.ts";
import { isScoreView } from "../../state/view.ts";
import { isWayLeft, leadsOn } from "../../transport/jumps/ownWay.ts";
import { noteViewNav, runViewNav, viewNavSeenRecently } from "../../transport/jumps/viewNav.ts";
import { pageTurner } from "../../transport/pages/pages.ts";
import { returnToScrollingScore } from "../../transport/pages/returnToScore.ts";
import { asOf } from "../../transport/room/tellRoom.ts";
import { handlePageCue } from "./pageCue.ts";
import { readNav, readPlan } from "./readViewNav.ts";

type ViewNavMessage = Message<"view_nav">;

/** Does here what another device has told the room of its view, and tells nobody again. */
function handleViewNav(message: ViewNavMessage): void {
  switch (message.kind) {
    case "page":
      followPages(message);
      break;
    case "nav":
      asOf(message.at ?? null, () => followNav(message));
      break;
    case "return":
      noteViewNav(message);
      if (pageView.pageState.mode === "page") {
        asOf(message.at ?? null, () => runViewNav(returnToScrollingScore));
      }
      break;
    case "skip":
      pageTurner.hearSkip(message);
  }
}

function followPages(message: ViewNavMessage): void {
  const plan = readPlan(message);
  if (!plan) return;
  const verdict = pageTurner.judge(plan);
  if (verdict === "ignore") return;
  if (verdict === "adopt") {
    const gap = Math.round((pageTurner.current()?.sched.at ?? 0) - plan.sched.at);
    console.log(`[socket] view_nav page: adopting the earlier schedule (${gap} ms)`);
  } else if (isWayLeft() || !leadsOn() || !isNews(message)) {
    return;
  }
  void runViewNav(() => handlePageCue(plan, plan.sched));
}

function followNav(message: ViewNavMessage): void {
  const cue = readNav(message);
  if (!cue || !isNews(message)) return;
  const element = message.elementId ? elementOfName(message.elementId) : null;
  runViewNav(() => fireCue(cue, { element, isRemote: true, force: true }));
}

/** What bears no name, every device may just have done by itself. */
function isNews(message: ViewNavMessage): boolean {
  if (message.event?.cue) return true;
  if (viewNavSeenRecently(message)) return false;
  noteViewNav(message);
  return true;
}

if (isScoreView()) onMessage("view_nav", handleViewNav);
