import { isTypingInInput } from "../../state/modes.ts";
import { chosenGroups, deleteSelectedGroup, toggleSelectedScope } from "./chosenGroups.ts";
import { undoLastStroke } from "./ownStrokes.ts";
import { inkTool, takeInkTool, toggleDrawMode } from "./tools.ts";

/** Answers whether the key was for the ink. */
export function handleDrawingKeydown(event: KeyboardEvent): boolean {
  const isInDialog = event.target instanceof Element && event.target.closest('[role="dialog"]') !== null;
  const act = isInDialog || isTypingInInput() ? null : actionOf(event);
  if (!act) return false;
  event.preventDefault();
  act();
  return true;
}

function actionOf({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): (() => void) | null {
  const tool = inkTool();
  if (key === "Delete" || key === "Backspace") return hasChosen() ? deleteSelectedGroup : null;
  if (ctrlKey || metaKey)
    return key === "z" && (tool === "draw" || tool === "eraser") ? undoLastStroke : null;
  if (altKey) return null;
  switch (key) {
    case "d":
      return tool && tool !== "draw" ? () => takeInkTool("draw") : toggleDrawMode;
    case "e":
      return tool && tool !== "eraser" ? () => takeInkTool("eraser") : null;
    case "v":
      return tool && tool !== "select" ? () => takeInkTool("select") : null;
    case "s":
      return hasChosen() ? toggleSelectedScope : null;
    default:
      return null;
  }
}

const hasChosen = () => inkTool() === "select" && chosenGroups.size > 0;
