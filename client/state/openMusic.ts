import { scoreDrawing } from "./geometry.ts";
import { pageView } from "./pageView.ts";

/** False on a start screen without a project: nothing there may move the room. */
export function isMusicOpen(): boolean {
  return scoreDrawing() !== null || pageView.pageState.mode === "page";
}
