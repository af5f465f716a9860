import type { Message } from "../../../common/messages.ts";
import { onMessage } from "../../core/room.ts";
import { fireCue } from "../../engine/fireCue.ts";
import { elementOfName } from "../../score/sharedElement.ts";
import { cueState } from "../../state/cueState.ts";
import { pageView } from "../../state/pageView.ts";
import { transport } from "../../state/transport.ts";
import { isScoreView } from "../../state/view.ts";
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
  } else if (!seal(message.elementId) || !isNews(message)) {
    return;
  }
  void runViewNav(() => handlePageCue(plan, plan.sched));
}

function followNav(message: ViewNavMessage): void {
  // A score that still opens has no marks yet, and would take the room along to where it stands.
  if (transport.suppressCueTriggers) return;
  const cue = readNav(message);
  if (!cue || !isNews(message)) return;
  const element = elementOf(message.elementId);
  runViewNav(() => fireCue(cue, { element, isRemote: true, force: true }));
}

/** Every device does what follows a sequence of pages by itself; what the others then say of it is old. */
function isNews(message: ViewNavMessage): boolean {
  if (viewNavSeenRecently(message)) return false;
  noteViewNav(message);
  return true;
}

/** Keeps this page's own playhead from opening the pages once more. Answers false when it has opened them. */
function seal(elementId: string | null | undefined): boolean {
  const element = elementOf(elementId);
  const entry = element && cueState.cues.find((cue) => cue.element === element);
  if (!entry) return true;
  if (cueState.triggeredCues.has(entry.key)) return false;
  cueState.triggeredCues.add(entry.key);
  return true;
}

function elementOf(name: string | null | undefined): Element | null {
  return name ? elementOfName(name) : null;
}

if (isScoreView()) onMessage("view_nav", handleViewNav);
