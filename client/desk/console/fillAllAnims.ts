/*
 * Gathers the registered animations by element, keeps those whose element is rendered and within
 * the window, and writes one line for each over the whole text of the editor. If none is left, the
 * text stays as it is and the log says so.
 */
import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { isRendered } from "../../score/isRendered.ts";
import { logOutput } from "./consoleLog.ts";
import { editor, write } from "./editors.ts";
import { writtenCueOf } from "./target.ts";

/** Writes a line for each element in sight that is animated, ready to be changed and run. */
export function fillAllAnims(): void {
  const uids = new Map<Element, string>();
  // An element with several animations gets one line, under the uid that is listed first.
  for (const [uid, { el }] of Object.entries(velmoraAnimRegistry)) if (!uids.has(el)) uids.set(el, uid);
  const seen = [...uids].filter(([el]) => isInWindow(el) && isRendered(el));
  if (seen.length === 0) {
    logOutput("no visible animations in viewport");
    return;
  }
  const lines = seen.map(([el, uid]) => `${uid} > ${writtenCueOf(el)}`);
  write(lines.join("\n"), 0, editor.value.length);
  logOutput(`loaded ${lines.length} visible animation(s)`);
}

function isInWindow(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  // Touching the edge is enough: a box that ends at 0 on the left still counts.
  return right >= 0 && bottom >= 0 && left <= innerWidth && top <= innerHeight;
}
