import { keepToThisScreen } from "../../../animation/course.ts";
import { allAnimations } from "../../../animation/registry.ts";
import { asTold } from "../../../core/happening.ts";
import { runAfter } from "../../../core/runAfter.ts";
import { measurePlace } from "../../../engine/cuePlaces.ts";
import { cueTextOf } from "../../../engine/cueText.ts";
import { dispatchCue } from "../../../engine/dispatchCue.ts";
import type { CueAst } from "../../../parser/ast.ts";
import { cuesIn } from "../../../parser/cueId.ts";
import { cueParameter } from "../../../parser/cueParameter.ts";
import { CUE_KINDS } from "../../../parser/kinds/cueKinds.ts";
import { parseCueToAST } from "../../../parser/parseCue.ts";
import { rewriteCue } from "../../../projects/saved/rewriteCue.ts";
import { readScoreRuler } from "../../../score/worldCoords.ts";
import { endSound } from "../../../sound/soundEnd.ts";
import { beginTrial } from "../../../state/cueEditor.ts";
import { scopeOf } from "../../../state/cueScope.ts";
import { cueState } from "../../../state/cueState.ts";
import { referenceWidth } from "../../../state/geometry.ts";
import { transport } from "../../../state/transport.ts";

/**
 * Shows on this screen alone what a cue text does to its element, and to a group's members, without its playhead.
 * Answers whether something of it waits for the playhead all the same.
 */
export async function tryCue(tried: Element, text: string): Promise<boolean> {
  let isWaiting = false;
  await rewriteCue(tried, text);
  beginTrial(tried);
  const animations = () => allAnimations().filter(({ el }) => tried.contains(el));
  const before = new Map(animations().map(({ uid, cfg }) => [uid, { ...cfg }]));
  for (const element of [tried, ...tried.querySelectorAll("[data-velmora]")]) {
    for (const cue of cuesIn(cueTextOf(element) ?? "").map(parseCueToAST)) {
      if (!cue) continue;
      if (!isSeenOrHeardHere(cue)) {
        isWaiting ||= cueState.cues.some((entry) => entry.element === element && entry.ast === cue);
        continue;
      }
      asTold(() => dispatchCue(cue, { element }));
      if (CUE_KINDS[cue.type].sounds) endWithRegion(cue, element);
    }
  }
  for (const { uid, cfg } of animations()) keepToThisScreen(cfg, before.get(uid));
  return isWaiting;
}

/** Whether a cue can be tried on this screen alone: others lead the room elsewhere, or speak to what is outside. */
function isSeenOrHeardHere({ type }: CueAst): boolean {
  const { animates, unwinds, media } = CUE_KINDS[type];
  return (animates || unwinds || media || type === "cueText") === true;
}

/** Seconds for a sound on a page, where no playhead comes. */
const ON_PAGES = 5;

/** A sound lasts as long as the playhead would need for its region, unless the cue gives it a time. */
function endWithRegion(cue: CueAst, element: Element): void {
  if (cueParameter(cue, "dur") !== undefined) return;
  const ruler = readScoreRuler();
  const place = ruler && measurePlace(element, cue, ruler);
  const share = place && (place.end - place.start) / referenceWidth();
  const ms = share
    ? (share * transport.duration) / Math.abs(transport.speedMultiplier || 1)
    : ON_PAGES * 1000;
  const trial = scopeOf(element).child();
  trial.add(() => endSound(cue, element));
  runAfter(ms, trial.dispose);
}
