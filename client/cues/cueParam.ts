import type { CueAst } from "../parser/ast.ts";
import { cueParameter } from "../parser/cueParameter.ts";

/** The parameter as a lower-case word, such as the mode of `trig:`; undefined for anything but a text. */
export function readWord(cue: CueAst, name: string): string | undefined {
  const value = cueParameter(cue, name);
  return typeof value === "string" ? value.trim().toLowerCase() : undefined;
}

/** Whether a switch such as `click:` or `once:` is written and on. */
export function isSwitchedOn(cue: CueAst, name: string): boolean {
  const value = cueParameter(cue, name);
  return value === 1 || value === true || value === "1";
}
