import { nameForAll } from "../score/sharedElement.ts";
import { type CueEntry, cueState } from "../state/cueState.ts";

/** The name by which all screens speak of the same cue, also while some have yet to take up a save that changes its text. */
export function nameOfCue({ element, ast, id }: CueEntry): string {
  const alike = cueState.cues.filter((cue) => cue.element === element && cue.ast.type === ast.type);
  const place = alike.findIndex((cue) => cue.ast === ast);
  return `${nameForAll(element) ?? id} ${ast.type}${place > 0 ? ` ${place + 1}` : ""}`;
}
