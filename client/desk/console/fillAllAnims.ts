import { velmoraAnimRegistry } from "../../animation/registry.ts";
import { logOutput } from "./consoleLog.ts";
import { editor, write } from "./editors.ts";
import { writtenCueOf } from "./target.ts";

/** Writes a line for each animation in sight, ready to be changed and run. */
export function fillAllAnims(): void {
  const seen = Object.entries(velmoraAnimRegistry).filter(([, { el }]) => isInWindow(el));
  if (seen.length === 0) {
    logOutput("no visible animations in viewport");
    return;
  }
  const lines = seen.map(([uid, { el }]) => `${uid} > ${writtenCueOf(el)}`);
  write(lines.join("\n"), 0, editor.value.length);
  logOutput(`loaded ${lines.length} visible animation(s)`);
}

function isInWindow(element: Element): boolean {
  const { left, right, top, bottom } = element.getBoundingClientRect();
  return right >= 0 && bottom >= 0 && left <= innerWidth && top <= innerHeight;
}
