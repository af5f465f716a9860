import { releaseBinding } from "../control/ownedBindings.ts";
import { scopeOf } from "../state/cueScope.ts";
import type { AnimCfg } from "./animCfg.ts";
import type { Run } from "./run.ts";

/** What moves on each element, by kind: two runs of one kind would pull at it. */
const runs = new WeakMap<Element, Map<string, Run>>();

/** Ends the run of a kind that the element holds, before another begins. */
export function endRun(element: Element, kind: string): void {
  runs.get(element)?.get(kind)?.stop();
}

/** The run ends with the element's cue, too. */
export function holdRun(element: Element, { kind, uid }: AnimCfg, run: Run): void {
  const held = runs.get(element) ?? new Map<string, Run>();
  runs.set(element, held);
  if (!held.has(kind))
    scopeOf(element).add(() => {
      endRun(element, kind);
      held.delete(kind);
      releaseBinding(`${kind}:${uid}:dur`);
    });
  held.set(kind, run);
}
