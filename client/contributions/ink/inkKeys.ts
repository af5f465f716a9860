import { chosenGroups, deleteSelectedGroup, toggleSelectedScope } from "./chosenGroups.ts";
import { undoLastStroke } from "./ownStrokes.ts";
import { inkTool, takeInkTool } from "./tools.ts";

/** Answers whether the key was for the tool in the hand. */
export function handleDrawingKeydown(event: KeyboardEvent): boolean {
  const act = actionOf(event);
  act?.();
  return act !== null;
}

function actionOf({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): (() => void) | null {
  const tool = inkTool();
  if (key === "Delete" || key === "Backspace") return hasChosen() ? deleteSelectedGroup : null;
  if (ctrlKey || metaKey)
    return key === "z" && (tool === "draw" || tool === "eraser") ? undoLastStroke : null;
  if (altKey) return null;
  switch (key) {
    case "d":
      return tool !== "draw" ? () => takeInkTool("draw") : null;
    case "e":
      return tool !== "eraser" ? () => takeInkTool("eraser") : null;
    case "v":
      return tool !== "select" ? () => takeInkTool("select") : null;
    case "s":
      return hasChosen() ? toggleSelectedScope : null;
    default:
      return null;
  }
}

const hasChosen = () => inkTool() === "select" && chosenGroups.size > 0;
