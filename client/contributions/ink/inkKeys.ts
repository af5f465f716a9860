import { keyTable, type ToolKey } from "../../ui/keyTable.ts";
import { chosenGroups, toggleSelectedScope } from "./chosenGroups.ts";
import { type InkTool, inkTool, takeInkTool } from "./tools.ts";

/** Keys of the ink while it is in the hand. The tool that is there already leaves its letter to the page. */
export const INK_KEYS: readonly ToolKey[] = [
  taking("draw", "d"),
  taking("eraser", "e"),
  taking("select", "v"),
  { key: "s", label: "Toggle scope of selection", hasUse: hasChosen, run: toggleSelectedScope },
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
