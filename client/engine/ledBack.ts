import { cueParameter } from "../parser/cueParameter.ts";
import { CUE_KINDS } from "../parser/kinds/cueKinds.ts";
import type { CueEntry } from "../state/cueState.ts";
import { marks } from "../state/rehearsalMarks.ts";
import { isNear, type Relocation } from "../transport/jumps/relocate.ts";

/**
 * Whether a cue that begins where the playhead has landed is what has led it there, and would do so for ever: a countdown
 * at whose end its own passage starts, or the pause and the pages for which the score has just stood there.
 */
export function hasLedBack(
  { ast }: Pick<CueEntry, "ast">,
  hasBegun: boolean,
  { from, x, cause }: Relocation,
): boolean {
  if (cause !== "cue") return false;
  if (CUE_KINDS[ast.type].leads) return isNear(from, x);
  const [, mark = ""] = /^\s*nav\(\s*\w+@([^\s,)]+)/.exec(String(cueParameter(ast, "next"))) ?? [];
  return hasBegun && marks.rehearsalMarks[mark]?.x === x;
}
