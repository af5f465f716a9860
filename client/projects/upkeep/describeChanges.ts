import { readDrawing } from "../../../common/drawing/drawing.ts";
import { cueTextIn } from "../../parser/speltNames.ts";
import type { DrawingChanges } from "../saved/compareDrawings.ts";

const MOST_CUES = 2;

/** By what a version can be told from the one before it: its new cues as they are written, and how much was drawn. */
export function describeChanges(changes: DrawingChanges | null): string {
  if (!changes) return "another drawing";
  const { altered, removed, placed, added: drawn } = changes;
  const recued = altered.filter(({ cue, formerCue }) => cue !== formerCue);
  const newShapes = drawn ? readDrawing(drawn).elements : [];
  const cues = new Set([
    ...recued.map(({ cue, formerCue }) => cue || `without ${formerCue}`),
    ...newShapes.map(({ attributes }) => cueTextIn((name) => attributes[name])).filter(Boolean),
  ]);
  const added = placed.filter(({ element }) => "added" in element).length;
  const redrawn = altered.filter(({ attributes }) => attributes.length > 0).length;
  const moved = placed.length - added;
  const words = [
    ...[...cues].slice(0, MOST_CUES),
    count(cues.size - MOST_CUES, "more cue"),
    count(added, "new shape"),
    count(removed.length, "shape", "taken away"),
    count(redrawn + moved, "shape", "changed"),
  ].filter(Boolean);
  return words.join(" · ") || "looks the same";
}

function count(number: number, thing: string, what = ""): string {
  return number > 0 ? `${number} ${thing}${number === 1 ? "" : "s"} ${what}`.trim() : "";
}
