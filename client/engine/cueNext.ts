import { ofItself } from "../core/ofItself.ts";
import { CUE_PREFIX_RE } from "../parser/kinds/cueWords.ts";
import { elementNear } from "../score/elementNear.ts";
import { cueTextOf } from "./cueText.ts";
import { fireCue } from "./fireCue.ts";

/**
 * Runs what a finished cue names as its `next:`, a cue text or the id of an element that carries one. Every page does so by
 * itself.
 */
export function runNext(next: unknown, element: Element | null): void {
  if (typeof next !== "string" || next.trim() === "") return;
  const name = next.trim();
  if (CUE_PREFIX_RE.test(name)) {
    ofItself(() => fireCue(name, { element, force: true }));
    return;
  }
  const follower = elementNear(element, name);
  const text = follower && cueTextOf(follower);
  if (text) ofItself(() => fireCue(text, { element: follower, force: true }));
  else console.warn(`[cue] next: "${name}" is neither a cue nor an element with one.`);
}
