import { releaseBinding } from "../control/ownedBindings.ts";
import { followOverlays } from "../score/overlays.ts";
import { scopeOf } from "../state/cueScope.ts";
import type { AnimCfg } from "./animCfg.ts";
import type { Run } from "./run.ts";

/** What moves on each element, by kind: two runs of one kind would pull at it. */
const runs = new WeakMap<Element, Map<string, Run | null>>();

/** Takes an element for a kind; with the end of its cue it stops, and stands as it was drawn. */
export function takeInHand(element: Element, { kind, uid }: AnimCfg, putBack: () => void): void {
  const held = runs.get(element) ?? new Map<string, Run | null>();
  runs.set(element, held);
  if (held.has(kind)) return;
  held.set(kind, null);
  scopeOf(element).add(() => {
    endRun(element, kind);
    held.delete(kind);
    releaseBinding(`${kind}:${uid}:dur`);
    putBack();
  });
}

/** Ends the run of a kind that the element holds, before another begins. */
export function endRun(element: Element, kind: string): void {
  runs.get(element)?.get(kind)?.stop();
}

export function holdRun(element: Element, { kind }: AnimCfg, run: Run | null): void {
  runs.get(element)?.set(kind, run);
  followOverlays(element);
}
