import { publishSignal, restoreSignal } from "../control/publishSignal.ts";
import type { AnimCfg } from "./animCfg.ts";
import { type RunPlace, takeTo } from "./run.ts";

/**
 * Animations that are carried to where others have them, as on a late page. They have passed nothing on the way there: no
 * threshold that their signals cross by that starts anything.
 */
const carried = new WeakSet<AnimCfg>();

export function carryTo(cfg: AnimCfg, place: RunPlace): void {
  noteCarried(cfg);
  takeTo(cfg._anim, place);
}

export function noteCarried(cfg: AnimCfg): void {
  carried.add(cfg);
}

/** Says on the signal bus where it is. */
export function publishPlace(cfg: AnimCfg, channels: Readonly<Record<string, number>>, name = cfg.uid): void {
  const tell = carried.delete(cfg) ? restoreSignal : publishSignal;
  tell(cfg.kind, name, channels);
}
