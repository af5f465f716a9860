import { unwindsWithPlayhead } from "../../engine/crossing.ts";
import { edgesOf } from "../../engine/cuePlaces.ts";
import type { CueAst, CueOf } from "../../parser/ast.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { isRendered } from "../../score/isRendered.ts";
import { type CueEntry, cueState } from "../../state/cueState.ts";

export interface PassedUi extends CueEntry {
  readonly ast: CueOf<"cueUi">;
}

/** The cues on the playhead's way up to here that change how the page looks, in their order. */
export function passedUi(): readonly PassedUi[] {
  const passed: { entry: PassedUi; ahead: number }[] = [];
  for (const entry of cueState.cues) {
    if (!isOnTheWay(entry)) continue;
    const ahead = edgesOf(entry)?.leading ?? Number.POSITIVE_INFINITY;
    if (ahead <= 0 && isRendered(entry.element)) passed.push({ entry, ahead });
  }
  return passed.sort((one, other) => one.ahead - other.ahead).map(({ entry }) => entry);
}

function isOnTheWay(entry: CueEntry): entry is PassedUi {
  const { ast } = entry;
  return ast.type === "cueUi" && unwindsWithPlayhead(ast) && changesLook(ast) && !hasCondition(ast);
}

/** Others only fire a cue, or work with presets. */
export function changesLook(cue: CueOf<"cueUi">): boolean {
  const action = cueParameter(cue, "action");
  const names = cue.args.some(({ type }) => ["uid", "selector", "target"].includes(type));
  return names && (action === undefined || action === "toggle");
}

/** Whether it was met cannot be said later. */
const hasCondition = (cue: CueAst) => cueParameter(cue, "if") !== undefined;
