import { unwindsWithPlayhead } from "../../engine/crossing.ts";
import { edgesOf } from "../../engine/cuePlaces.ts";
import { hasNotBegun } from "../../engine/waitingCues.ts";
import { cueParameter } from "../../parser/cueParameter.ts";
import { isRendered } from "../../score/isRendered.ts";
import { type CueEntry, cueState, type EntryOf } from "../../state/cueState.ts";
import { changesLook, isClosedPanel } from "./openingUi.ts";

export type UiEntry = EntryOf<"cueUi">;

/**
 * The cues on the playhead's way up to here that change how the page looks, in their order. Of those with a condition, only
 * who has seen them met can say whether they were.
 */
export function passedUi(met: readonly UiEntry[]): readonly UiEntry[] {
  const passed: { entry: UiEntry; ahead: number }[] = [];
  for (const entry of cueState.cues) {
    if (!isUi(entry) || hasNotBegun(entry.ast, entry.element)) continue;
    if (!(isOnTheWay(entry) || met.some((other) => isSameCue(entry, other)))) continue;
    const ahead = edgesOf(entry)?.leading ?? Number.POSITIVE_INFINITY;
    if (ahead <= 0 && isRendered(entry.element)) passed.push({ entry, ahead });
  }
  return passed.sort((one, other) => one.ahead - other.ahead).map(({ entry }) => entry);
}

/** Also after it has been read anew. */
export function isSameCue({ ast, element }: CueEntry, other: CueEntry | undefined): boolean {
  return ast === other?.ast && element === other.element;
}

const isUi = (entry: CueEntry): entry is UiEntry => entry.ast.type === "cueUi";

function isOnTheWay({ ast, element }: UiEntry): boolean {
  return (
    unwindsWithPlayhead(ast) &&
    changesLook(ast) &&
    cueParameter(ast, "if") === undefined &&
    !isClosedPanel(ast, element)
  );
}
