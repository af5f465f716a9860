import type { ScoreEvent } from "../../common/scoreEvent.ts";
import { during } from "../core/happening.ts";
import { joinOthers } from "./arming/arming.ts";
import type { ArmState } from "./arming/armRules.ts";
import { meetCue, wake } from "./course.ts";
import { allAnimations, onRegistered } from "./registry.ts";
import { placeOf, type RunPlace } from "./run.ts";

/** How an animation stands whose cue is about to be read, or read anew. */
interface Carried {
  readonly el: Element;
  readonly uid: string;
  readonly kind: string;
  readonly started: boolean;
  readonly state: ArmState;
  readonly place: RunPlace | null;
  /** What has begun it on all screens. */
  readonly event: ScoreEvent | undefined;
}

let carried: readonly Carried[] = [];

/**
 * Reads cues of an element, or of what is in it, anew. What they move goes on with its new values from where it is, also
 * if another element bears its name by then: it may be the very wheel that a composer is adjusting while everybody plays.
 */
export async function carryOn<Answer>(root: Element, read: () => Answer | Promise<Answer>): Promise<Answer> {
  const moving = allAnimations()
    .filter(({ el, started, cfg }) => root.contains(el) && !cfg._isTried && (started || cfg._anim))
    .map(({ el, uid, started, cfg }) => {
      wake(cfg);
      const { kind, _armState: state, _anim: run, _event: event } = cfg;
      return { el, uid, kind, started, state, place: placeOf(run), event };
    });
  carried = [...carried, ...moving];
  try {
    return await read();
  } finally {
    carried = carried.filter((each) => !moving.includes(each));
  }
}

/** Has a cue register what it moves, which goes on from where others have it. */
export function joinAt(standing: Carried, register: () => void): void {
  carried = [...carried, standing];
  try {
    register();
  } finally {
    carried = carried.filter((each) => each !== standing);
  }
}

onRegistered((entry) => {
  const { el, uid, cfg } = entry;
  const isSuccessor = (each: Carried) => each.el === el || (each.uid === uid && !each.el.isConnected);
  const before = carried.find((each) => each.kind === cfg.kind && isSuccessor(each));
  if (!before) return;
  carried = carried.filter((each) => each !== before);
  if (before.started) meetCue(entry);
  const { state, place, event = null } = before;
  if (place) during({ event }, () => joinOthers(entry, state, place));
});
