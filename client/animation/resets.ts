import type { DoneBy } from "../core/happening.ts";
import { makeListeners } from "../core/listeners.ts";
import { publish } from "../core/pageGlobals.ts";
import { onMessage, send } from "../core/room.ts";
import { onRelocate } from "../transport/jumps/relocate.ts";
import { showNotice } from "../ui/noticeBar.ts";
import { meetCue, waitsForCue } from "./course.ts";
import {
  type AnimEntry,
  allAnimations,
  animationsOn,
  clearRunningAnimation,
  runningAnimations,
} from "./registry.ts";

const resets = makeListeners<[by: DoneBy]>("[velmoraAnim] Something does not go back to its start:");

/** Called when everything goes back to its start: ink that a moving pen has left, faders. */
export const onResetAll = resets.add;

/** Takes back all that moves an element. Only its cues start it again. Answers how many runs there were. */
function resetAnimationsForElement(el: Element | null): number {
  const entries = el ? animationsOn(el) : [];
  for (const entry of entries) {
    putBack(entry);
    runningAnimations.get(entry.uid)?.stop?.();
    clearRunningAnimation(entry.uid);
  }
  return entries.length;
}

/** Puts every element back; what starts with the score starts again from its beginning. Answers their number. */
export function resetAllAnimations(by: DoneBy = "here"): number {
  const entries = allAnimations();
  const met = entries.filter(({ started }) => started);
  for (const entry of entries) putBack(entry);
  // Behind their cues, a page that comes now would show them.
  for (const entry of met) if (waitsForCue(entry.cfg)) meetCue(entry);
  for (const { cfg, startFn } of entries) if (cfg.startsWithScore) startFn();
  resets.tell(by);
  console.log(`[velmoraAnim] reset ${entries.length} animations to start positions`);
  return entries.length;
}

function putBack({ uid, cfg }: AnimEntry): void {
  try {
    cfg._reset();
  } catch (error) {
    console.error(`[velmoraAnim] "${uid}" does not go back to its start:`, error);
  }
}

/** A performer puts back all animations, on every screen. */
export function resetAnimationsByHand(): void {
  send("reset_animations", {});
  if (resetAllAnimations() === 0) showNotice("This score has no animations to put back.");
}

onMessage("reset_animations", () => void resetAllAnimations("everybody"));

onRelocate(({ cause }) => {
  if (cause === "rewind") resetAllAnimations("everybody");
});
publish({ resetAnimationsForElement, resetAllAnimations });
