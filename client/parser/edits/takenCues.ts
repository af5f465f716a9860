import type { Drawing, DrawnElement } from "../../../common/drawing/drawing.ts";
import { elementKey } from "../../../common/drawing/elementKey.ts";
import { cueTextIn } from "../speltNames.ts";
import { openFor } from "./bringBack.ts";
import { lookOf, type SavedEdit } from "./savedEdits.ts";

/** What a save by another program has taken from a drawing. */
export interface TakenCues {
  /** Also with their shapes. */
  readonly count: number;
  /** Those whose shapes are still there without a cue, as if each had been saved here and could be saved again. */
  readonly bare: readonly SavedEdit[];
}

export const NOTHING_TAKEN: TakenCues = { count: 0, bare: [] };

export function findTakenCues(before: Drawing, now: Drawing, file: string): TakenCues {
  const staying = new Map<string, number>();
  for (const { attributes } of now.elements) {
    const cue = cueOf(attributes);
    if (cue) staying.set(cue, (staying.get(cue) ?? 0) + 1);
  }
  const { find } = openFor(now, file);
  const bare: SavedEdit[] = [];
  let count = 0;
  for (const [place, element] of before.elements.entries()) {
    const cue = cueOf(element.attributes);
    const left = staying.get(cue) ?? 0;
    if (!cue || left > 0) {
      staying.set(cue, left - 1);
      continue;
    }
    const known = { key: elementKey(before, element, place, file), look: lookOf(before, element) };
    const found = find(known);
    const shape = found && isSameShape(element, found) ? found : undefined;
    if (shape && cueOf(shape.attributes)) continue;
    count++;
    if (shape)
      bare.push({
        change: { edit: "set-svg-attr", elementId: known.key, value: cue },
        on: [known],
        former: [""],
        isDrawn: true,
      });
  }
  return { count, bare };
}

const PLACES = ["d", "points", "x", "y", "cx", "cy", "r", "width", "height", "transform"] as const;

/** Drawing programs give the same ids in every drawing. */
function isSameShape(one: DrawnElement, other: DrawnElement): boolean {
  const isPlaced = PLACES.some((name) => name in one.attributes);
  const isAlike = PLACES.some(
    (name) => name in one.attributes && one.attributes[name] === other.attributes[name],
  );
  return one.name === other.name && (isAlike || !isPlaced);
}

const cueOf = (attributes: Readonly<Record<string, string>>): string => cueTextIn((name) => attributes[name]);
