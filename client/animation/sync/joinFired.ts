/*
 * Remembers animations that were set going by a cue their element does not bear itself, and hands
 * them to a page that comes late. A cue has to pass through `noteOwn` before `noteFired`, or it
 * counts as foreign. `tell` reads the place from the run when it is asked, and `join` sends the
 * same cue through `dispatchCue` within `joinAt`.
 */
import { asTold } from "../../core/happening.ts";
import { dispatchCue } from "../../engine/dispatchCue.ts";
import type { CueAst, CueOf } from "../../parser/ast.ts";
import { CUE_KINDS, type MovingType } from "../../parser/kinds/cueKinds.ts";
import { movesElement } from "../../parser/nodes.ts";
import { scopeOf } from "../../state/cueScope.ts";
import { shareStanding } from "../../transport/room/standing.ts";
import { joinAt } from "../carryOn.ts";
import { type AnimEntry, animationOn } from "../registry.ts";
import { placeOf } from "../run.ts";
import { toPlace } from "./placeRules.ts";

/**
 * Animations that a button, a press on a shape or the `next:` of another cue has set going. Who comes late reads no such cue
 * with the score, and hears of it from the others.
 */
const fired = new Map<AnimEntry, CueAst>();

/** The cues that each element bears itself. */
const own = new WeakMap<Element, Set<CueAst>>();

export function noteOwn(cue: CueAst, element: Element): void {
  const known = own.get(element);
  if (known) {
    known.add(cue);
    return;
  }
  own.set(element, new Set([cue]));
  // Added with the first cue only, since the end of the scope drops the whole set.
  scopeOf(element).add(() => own.delete(element));
}

export const isOwnCue = (cue: CueAst, element: Element): boolean => own.get(element)?.has(cue) ?? false;

export function noteFired(entry: AnimEntry, cue: CueAst): void {
  // The first foreign cue stays until the entry's scope ends; a later one does not replace it.
  if (fired.has(entry) || isOwnCue(cue, entry.el)) return;
  fired.set(entry, cue);
  entry.scope.add(() => fired.delete(entry));
}

shareStanding("animation", {
  tell: () =>
    [...fired].flatMap(([{ el: element, uid, cfg }, cue]) => {
      // Null without a run, or for one bound to signals: neither has a place to hand on.
      const place = placeOf(cfg._anim);
      if (!place || !cfg.sync || cfg._isTried) return [];
      const { direction: dir, ...placed } = place;
      const { _begunAt: since, _event: event, _armState: state } = cfg;
      return { element, uid, cue, since, event, place: { ...placed, dir }, state };
    }),
  join({ element, uid, cue, event, place, state }) {
    if (!element || !uid || !place || !isMoving(cue) || animationOn(element, uid)?.cfg._anim) return;
    const [kind = ""] = CUE_KINDS[cue.type].words;
    const standing = { el: element, uid, kind, started: false, event, place: toPlace(place) };
    // A state other than these two, such as "armed", is passed on as "idle".
    joinAt({ ...standing, state: state === "running" || state === "paused" ? state : "idle" }, () =>
      asTold(() => dispatchCue(cue, { element })),
    );
  },
});

function isMoving(cue: unknown): cue is CueOf<MovingType> {
  return typeof cue === "object" && cue !== null && "type" in cue && movesElement(cue as CueAst);
}
