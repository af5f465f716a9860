import { send } from "../core/room.ts";
import { handleDragPositionsReset, isAnythingDragged } from "../score/dragging.ts";
import { project } from "../state/project.ts";
import { askFirst } from "../ui/askFirst.ts";
import { showNotice } from "../ui/noticeBar.ts";

/** Puts back what has been dragged: until a performer asks for this, it stays there. */
export function returnDragged(): void {
  if (!isAnythingDragged()) {
    showNotice("Nothing in this score has been dragged.");
    return;
  }
  askFirst("Put everything that was dragged back where it is drawn, on all screens?", {
    Cancel() {},
    "Put back": () => {
      const score = { project: project.currentProject ?? "" };
      // The room tells this page as well.
      if (!send("drag_positions_reset", score)) handleDragPositionsReset(score);
    },
  });
}
