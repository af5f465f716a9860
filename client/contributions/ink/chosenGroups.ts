/*
 * Keeps the set of chosen ink groups and shows it with a class on their paths, a glow and a dashed
 * frame. Whatever changes the set ends in showChosen, which takes all marks away and sets them
 * anew from the list of annotations. Ink and notes are not chosen together: adding a group lets go
 * of the notes, and a change in the selection of notes empties the set.
 */
import { setAttributes, svgElement } from "../../ui/svgElement.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { annotations, type Stroke } from "../annotations.ts";
import { handyUnitOfDrawing } from "../handyUnit.ts";
import { onSelection, select, selection } from "../selection.ts";
import { inkOverlay, isScoreInk, pathOf } from "./drawnStrokes.ts";
import { makeGlow } from "./glow.ts";

/** Around what is chosen, in handy units. */
const MARGIN = 10;
const SELECTED = "vlm-drawing-selected";
const { glow, show: glowBehind } = makeGlow(2, 0.35);

/** What was drawn in one go is chosen together. By group id. */
const chosen = new Set<string>();

const selectionFrame = svgElement("rect", {
  class: "vlm-drawing-selection",
  fill: "none",
  stroke: "#44aaff",
  "stroke-width": 1.5,
  "stroke-dasharray": "6 3",
  opacity: 0.7,
});

/** What moves with the chosen strokes. */
export const selectionMarks: readonly SVGElement[] = [selectionFrame, glow];

/**
 * The live set under a read-only type, so importers see later changes in it.
 */
export const chosenGroups: ReadonlySet<string> = chosen;

/** In the order in which they were drawn. */
export function chosenStrokes(): Stroke[] {
  return annotations.items().filter(isScoreInk).filter(isChosen);
}

const isChosen = ({ stroke }: Stroke) => chosen.has(stroke.groupId);

/** In place of what was chosen before, ink or notes; without a group, no ink is. */
export function chooseGroup(group?: string): void {
  chosen.clear();
  if (group) addGroup(group);
  showChosen();
}

export function toggleGroup(group: string): void {
  if (!chosen.delete(group)) addGroup(group);
  showChosen();
}

function addGroup(group: string): void {
  // Before the group is added: the listener on the selection below empties the set, and would drop
  // the new group with the rest.
  if (selection.size > 0) select();
  chosen.add(group);
}

export function deleteSelectedGroup(): void {
  annotations.batch(() => {
    for (const { id } of chosenStrokes()) annotations.remove(id);
  });
  chooseGroup();
}

/** For everybody when some of it was private, else for its author alone. */
export function toggleSelectedScope(): void {
  const strokes = chosenStrokes();
  // One private stroke among three makes the scope "shared", and the loop then changes that one
  // alone.
  const scope = strokes.some((stroke) => stroke.scope === "local") ? "shared" : "local";
  annotations.batch(() => {
    for (const stroke of strokes) if (stroke.scope !== scope) annotations.change(stroke.id, { scope });
  });
}

function showChosen(): void {
  for (const path of inkOverlay.querySelectorAll(`.${SELECTED}`)) path.classList.remove(SELECTED);
  selectionFrame.remove();
  tellSwitched();
  const strokes = chosen.size > 0 ? chosenStrokes() : [];
  const paths = strokes.flatMap(({ id }) => pathOf(id) ?? []);
  glowBehind(paths);
  // Without strokes the frame stays out, and the infinite bounds that frameOf starts from never
  // reach its attributes.
  if (strokes.length === 0) return;
  for (const path of paths) path.classList.add(SELECTED);
  // A drag leaves its translation on the marks. The frame is computed from points that have
  // already moved, so it would be shifted twice.
  for (const mark of selectionMarks) mark.removeAttribute("transform");
  setAttributes(selectionFrame, frameOf(strokes));
  inkOverlay.append(selectionFrame);
}

/**
 * With a handy unit of 1, a line from (100, 50) to (130, 50) gets x 90, y 40, width 50 and height
 * 20.
 */
function frameOf(strokes: readonly Stroke[]) {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of strokes.flatMap(({ stroke }) => stroke.points)) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  const margin = MARGIN * handyUnitOfDrawing();
  return {
    x: left - margin,
    y: top - margin,
    width: right - left + 2 * margin,
    height: bottom - top + 2 * margin,
  };
}

// Strokes may have been moved or removed, by others too. A group without any strokes left is
// dropped, and the frame is laid anew around the rest.
annotations.onChange(() => {
  if (chosen.size === 0) return;
  const groups = new Set(chosenStrokes().map(({ stroke }) => stroke.groupId));
  for (const group of chosen) if (!groups.has(group)) chosen.delete(group);
  showChosen();
});
onSelection(() => {
  if (chosen.size > 0) chooseGroup();
});
