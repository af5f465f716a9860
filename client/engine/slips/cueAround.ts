import type { Slip } from "./slip.ts";

/** The cue in whose parentheses a place lies: in `button(trigger:fade(out))` there are two. */
export function cueAround(text: string, at: number): Slip {
  const open: number[] = [];
  // What stands in quotes opens and closes nothing.
  for (const { 0: found, index } of text.matchAll(/"[^"]*"|'[^']*'|\w*\(|\)/g)) {
    if (found.endsWith("(")) open.push(index);
    if (found !== ")") continue;
    const start = open.pop() ?? 0;
    if (index >= at && start < at && /\btrigger\s*:\s*$/.test(text.slice(0, start)))
      return { text: text.slice(start, index + 1), at: start };
  }
  return { text, at: 0 };
}
