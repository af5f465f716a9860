import { whatFollows } from "../../engine/cueNext.ts";
import { isFiredByAll } from "../../engine/cueRegistry.ts";
import { defineCue } from "../../engine/defineCue.ts";
import { dispatchCue } from "../../engine/dispatchCue.ts";
import type { AfterAction, CueNav, CuePage } from "../../parser/ast.ts";
import { mayPageBeThere } from "../../score/pageRegistry.ts";
import { broadcastViewNav, runViewNav } from "../../transport/jumps/viewNav.ts";
import { addressOfPage } from "../../transport/pages/pageFile.ts";
import { pagesNamedIn } from "../../transport/pages/pagePattern.ts";
import {
  isRoomShowing,
  isStandingStill,
  newPageSchedule,
  pageTurner,
  playPages,
} from "../../transport/pages/pages.ts";
import type { PagePlan, PageSchedule } from "../../transport/pages/pageTurner.ts";
import { asOf } from "../../transport/room/tellRoom.ts";
import { lookForMissing, notePagesNamed } from "./missingPages.ts";

type Pages = Pick<CuePage, "pattern" | "onCompletion"> & Pick<PagePlan, "began" | "stood">;

/** Opens pages on this screen, by the room's schedule. */
export async function handlePageCue(
  { pattern, onCompletion, began, stood }: Pages,
  sched: PageSchedule,
  isOwnView = false,
): Promise<void> {
  const goOn = onCompletion && whatFollows(navOf(onCompletion));
  const end = await playPages({ pattern, onCompletion, sched, began, stood }, { isOwnView });
  if (end === "empty") console.warn("[cuePage] ⚠ No valid pages in pattern.");
  else if (end === "left") console.log("[cuePage] ✖ Pattern cancelled — skipping after-action");
  // Whoever went through the pages alone takes nobody along.
  else asOf(pageTurner.endedAt(), () => goOn?.({ isOwnView: isOwnView || end === "over alone" }));
}

function navOf({ arg: action, target }: AfterAction): CueNav {
  const uid = target === null ? action : `${action}@${target}`;
  return { type: "cueNav", action, target, uid, params: {} };
}

defineCue("cuePage", {
  found({ cue }) {
    if (cue.pattern) notePagesNamed(cue.pattern);
    return undefined;
  },
  shows({ pattern }) {
    const there = pattern ? pagesNamedIn(pattern).filter(mayPageBeThere) : [];
    return there.map((page) => [addressOfPage(page)]);
  },
  fire(cue, firing) {
    const { pattern, onCompletion } = cue;
    const { element, isRemote, isOwnView } = firing;
    const looking =
      !isRemote && !isOwnView && pattern && lookForMissing(pattern, () => dispatchCue(cue, firing));
    if (looking) return looking;
    // Never kept with the cue: when it is met again, its pages count from then.
    const sched = newPageSchedule();
    // The room is in the middle of these pages. It keeps its own count, so this page does too.
    if (!isOwnView && isRoomShowing({ pattern, onCompletion, sched })) return undefined;
    // Whoever meets the cue a moment late may have heard already that the room stands for its pages.
    const stood = !isFiredByAll(firing) && isStandingStill();
    if (!isRemote && !isOwnView)
      broadcastViewNav({ kind: "page", pattern, onCompletion, sched, stood }, element);
    return runViewNav(() => handlePageCue({ pattern, onCompletion, stood }, sched, isOwnView));
  },
});
