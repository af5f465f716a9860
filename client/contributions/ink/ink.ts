import { publish } from "../../core/pageGlobals.ts";
import { registerEscapeLayer } from "../../ui/escape.ts";
import { answerKey } from "../../ui/keyTable.ts";
import { registerKeyContext } from "../../ui/pageKeys.ts";
import { isEditing, onEditMode, setEditMode } from "../editMode.ts";
import { chooseGroup, deleteSelectedGroup, toggleSelectedScope } from "./chosenGroups.ts";
import { inkOverlay } from "./drawnStrokes.ts";
import { watchInk } from "./inkHand.ts";
import { inkKeys } from "./inkKeys.ts";
import { clearLocalStrokes, undoLastStroke } from "./ownStrokes.ts";
import * as pen from "./pen.ts";
import * as tools from "./tools.ts";

/** The button takes up both: what came together also goes together. */
let editModeCameWithPen = false;

// Before the edit mode, in which the pen may be in the hand. Whoever was in that before is left there.
registerEscapeLayer({
  id: "draw-mode",
  tier: "mode",
  isActive: () => tools.inkTool() !== null,
  dismiss() {
    if (editModeCameWithPen) setEditMode(false);
    tools.takeInkTool(null);
  },
});

/** Lets performers draw on the score; once, at the start of its page. */
export function initDrawing(): void {
  watchInk();
  onEditMode((isOn) => {
    inkOverlay.classList.toggle("is-editing", isOn);
    tools.setDrawMode(false);
    if (!isOn && !tools.isSelectMode()) chooseGroup();
  });
  tools.onInkTool((tool) => {
    inkOverlay.dataset.tool = tool ?? "";
    if (!tool) editModeCameWithPen = false;
    if (tool !== "select") chooseGroup();
  });
  registerKeyContext({
    id: "drawing",
    priority: 10,
    isActive: () => tools.inkTool() !== null,
    handle: (event) => answerKey(inkKeys, event),
  });
}

/** Takes up the pen with the edit mode, so that what is there already can be changed as well, or puts both down. */
export function toggleDrawing(): void {
  const isOn = !tools.isDrawMode();
  if (isOn && !tools.isScoreInSight()) return;
  const wasEditing = isEditing();
  // This puts down the pen, too.
  setEditMode(isOn);
  tools.setDrawMode(isOn);
  editModeCameWithPen = isOn && !wasEditing;
}

const { setDrawMode, setEraserMode, setSelectMode, isDrawMode, isEraserMode, isSelectMode } = tools;
const { toggleDrawMode, toggleEraserMode, toggleSelectMode } = tools;
const { setStrokeColor, setStrokeWidth, getStrokeColor, getStrokeWidth } = pen;
const { toggleShareDrawing, isShareDrawing } = pen;

publish({
  velmoraDrawing: {
    setDrawMode,
    setEraserMode,
    setSelectMode,
    isDrawMode,
    isEraserMode,
    isSelectMode,
    toggleDrawMode,
    toggleEraserMode,
    toggleSelectMode,
    setStrokeColor,
    setStrokeWidth,
    getStrokeColor,
    getStrokeWidth,
    toggleShareDrawing,
    isShareDrawing,
    toggleSelectedScope,
    undoLastStroke,
    clearLocalStrokes,
    deleteSelectedGroup,
  },
});
