import type { CueAst } from "../parser/ast.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import { OUTER_KINDS } from "../parser/kinds/outerKinds.ts";
import { cueState } from "../state/cueState.ts";
import { shareStanding } from "../transport/room/standing.ts";
import { unwindsWithPlayhead } from "./crossing.ts";
import { behaviourOf } from "./defineCue.ts";
import { fireCue } from "./fireCue.ts";
import { delayedCues, hasNotBegun, noteCalledOff } from "./waitingCues.ts";

/**
 * Whether a page that comes while the cue's `tdelay:` runs waits for it with the others. A region is joined by who is inside
 * of it, and what speaks to the outside needs no further page.
 */
const isJoined = ({ type }: CueAst) => CUE_KINDS[type].meets !== "region" && !(type in OUTER_KINDS);

const textOf = (cue: unknown) => JSON.stringify(cue);

shareStanding("waiting", {
  tell: () =>
    delayedCues()
      .filter(({ cue, isByHand }) => !isByHand && isJoined(cue))
      .map(({ cue, element, since, event, isOver }) => ({ cue, element, since, event, isOver })),
  join({ cue, element, since, isOver }) {
    const text = textOf(cue);
    const entry = cueState.cues.find((own) => own.element === element && textOf(own.ast) === text);
    const isKnown = delayedCues().some((own) => own.element === element && textOf(own.cue) === text);
    if (!entry || isKnown) return;
    if (isOver) noteCalledOff(entry.ast, element);
    else fireCue(entry.ast, { element, missed: (performance.now() - since) / 1000 });
    // This page has taken it for one that has fired, as all behind the playhead, and may show already what it leaves.
    if (hasNotBegun(entry.ast, element) && unwindsWithPlayhead(entry.ast))
      behaviourOf(entry.ast.type)?.unwind?.(entry);
  },
});
