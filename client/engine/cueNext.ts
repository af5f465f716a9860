import { CUE_PREFIX_RE } from "../parser/kinds/cueWords.ts";
import { cueTextOf } from "./cueText.ts";
import { fireCue } from "./fireCue.ts";

/** Runs what a finished cue names as its `next:`, a cue text or the id of an element that carries one. */
export function runNext(next: unknown, element: Element | null): void {
  if (typeof next !== "string" || next.trim() === "") return;
  const name = next.trim();
  if (CUE_PREFIX_RE.test(name)) {
    fireCue(name, { element, force: true });
    return;
  }
  const follower = document.getElementById(name);
  const text = follower && cueTextOf(follower);
  if (text) fireCue(text, { element: follower, force: true });
  else console.warn(`[cue] next: "${name}" is neither a cue nor an element with one.`);
}
