import { runAfter } from "../core/runAfter.ts";
import { applyRemoteArmSync } from "./arming/arming.ts";
import type { ArmState } from "./arming/armRules.ts";
import { armElement } from "./arming/looks.ts";
import { allAnimations, onRegistered } from "./registry.ts";
import { placeOf, type RunPlace } from "./run.ts";

/** What was at work when its cue was about to be read anew. */
interface Carried {
  readonly el: Element;
  readonly uid: string;
  readonly kind: string;
  readonly started: boolean;
  readonly state: ArmState;
  readonly place: RunPlace | null;
}

/** A run has to move for a moment before it can stand where it was paused. */
const SETTLING_MS = 100;

let carried: readonly Carried[] = [];

/**
 * Reads cues of an element, or of what is in it, anew. What they move goes on with its new values from where it is, also
 * if another element bears its name by then: it may be the very wheel that a composer is adjusting while everybody plays.
 */
export async function carryOn<Answer>(root: Element, read: () => Answer | Promise<Answer>): Promise<Answer> {
  const moving = allAnimations()
    .filter(({ el, started, cfg }) => root.contains(el) && (started || (cfg._anim && !cfg._stopped)))
    .map(({ el, uid, started, cfg }) => {
      const { kind, _armState: state, _anim: run } = cfg;
      return { el, uid, kind, started, state, place: placeOf(run) };
    });
  carried = [...carried, ...moving];
  try {
    return await read();
  } finally {
    carried = carried.filter((each) => !moving.includes(each));
  }
}

onRegistered((entry) => {
  const { el, uid, cfg } = entry;
  const isSuccessor = (each: Carried) => each.el === el || (each.uid === uid && !each.el.isConnected);
  const before = carried.find((each) => each.kind === cfg.kind && isSuccessor(each));
  if (!before) return;
  carried = carried.filter((each) => each !== before);
  const { started, state, place } = before;
  entry.started = started;
  if (state === "armed") armElement(el, cfg);
  if (!place) return;
  applyRemoteArmSync(uid, "running", place);
  if (state === "paused") runAfter(SETTLING_MS, () => applyRemoteArmSync(uid, "paused", place));
});
