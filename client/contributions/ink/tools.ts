import { makeListeners } from "../../core/listeners.ts";
import { scoreDrawing } from "../../state/geometry.ts";
import { modes } from "../../state/modes.ts";
import { onPageView, pageView } from "../../state/pageView.ts";
import { showNotice } from "../../ui/noticeBar.ts";
import { tellSwitched } from "../../ui/switches.ts";
import { ulidLike } from "../lists/ownAuthor.ts";

/** What a press on the score does while ink is in the performer's hand. */
export type InkTool = "draw" | "eraser" | "select";

const changes = makeListeners<[tool: InkTool | null]>("[drawing] A change of tools was not followed:");

let inHand: InkTool | null = null;
let group = "";

export const inkTool = (): InkTool | null => inHand;
export const onInkTool = changes.add;

/** What is drawn from one taking up of the pen to the next belongs together. */
export const currentGroup = (): string => group;

/** Null puts all of them down. */
export function takeInkTool(tool: InkTool | null): void {
  if (tool && !isScoreInSight()) return;
  if (tool === "draw") group = `grp_${ulidLike()}`;
  inHand = tool;
  modes.drawModeActive = tool !== null;
  changes.tell(tool);
  tellSwitched();
}

/** Tells the performer where ink goes when a page covers the score. */
export function isScoreInSight(): boolean {
  const isPage = pageView.pageState.mode === "page";
  if (isPage) showNotice("Drawings go on the scrolling score, not on its pages.");
  return !isPage && scoreDrawing()?.checkVisibility() === true;
}

onPageView(({ mode }) => mode === "page" && inHand && takeInkTool(null));

/** Puts a tool down only when it is the one in the hand. */
function setTool(tool: InkTool, isOn: boolean): void {
  if (isOn) takeInkTool(tool);
  else if (inHand === tool) takeInkTool(null);
}

export const isDrawMode = (): boolean => inHand === "draw";
export const isEraserMode = (): boolean => inHand === "eraser";
export const isSelectMode = (): boolean => inHand === "select";
export const setDrawMode = (isOn: boolean): void => setTool("draw", isOn);
export const setEraserMode = (isOn: boolean): void => setTool("eraser", isOn);
export const setSelectMode = (isOn: boolean): void => setTool("select", isOn);
export const toggleDrawMode = (): void => takeInkTool(isDrawMode() ? null : "draw");
/** From the eraser and the selection, the same press leads back to the pen. */
export const toggleEraserMode = (): void => takeInkTool(isEraserMode() ? "draw" : "eraser");
export const toggleSelectMode = (): void => takeInkTool(isSelectMode() ? "draw" : "select");
