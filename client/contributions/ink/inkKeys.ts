import { keyTable, type ToolKey } from "../../ui/keyTable.ts";
import { chosenGroups, deleteSelectedGroup, toggleSelectedScope } from "./chosenGroups.ts";
import { undoLastStroke } from "./ownStrokes.ts";
import { type InkTool, inkTool, takeInkTool } from "./tools.ts";

/** The list of shortcuts has it among the keys of the edit mode. */
export const UNDO_STROKE = {
  key: "Ctrl+z",
  hasUse: () => inkTool() !== "select",
  run: undoLastStroke,
} satisfies ToolKey;

/** Keys of the ink while it is in the hand. The tool that is there already leaves its letter to the page. */
export const INK_KEYS: readonly ToolKey[] = [
  taking("draw", "d"),
  taking("eraser", "e"),
  taking("select", "v"),
  { key: "s", label: "Toggle scope of selection", hasUse: hasChosen, run: toggleSelectedScope },
  { key: ["Delete", "Backspace"], label: "Delete selection", hasUse: hasChosen, run: deleteSelectedGroup },
  UNDO_STROKE,
];

export const inkKeys = keyTable(INK_KEYS);

function taking(tool: InkTool, key: string): ToolKey {
  return {
    key,
    label: "Draw / eraser / select (while drawing)",
    hasUse: () => inkTool() !== tool,
    run: () => takeInkTool(tool),
  };
}

function hasChosen(): boolean {
  return inkTool() === "select" && chosenGroups.size > 0;
}
