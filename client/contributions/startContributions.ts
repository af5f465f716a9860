import "./audioObjects/moveObjects.ts";
import "./audioObjects/objectHands.ts";
import "./audioObjects/selectionBox.ts";
import "./markers/markerPauses.ts";
import "./notes/noteGates.ts";
import { initCreating } from "./creating.ts";
import { initEditMode } from "./editMode.ts";
import { initDrawing } from "./ink/ink.ts";
import { initMarkers } from "./markers/markers.ts";
import { initPointerShare } from "./pointers/pointerShare.ts";

/** Lets performers write on the score; once, at the start of its page. */
export function startContributions(): void {
  initEditMode();
  initCreating();
  initDrawing();
  initMarkers();
  initPointerShare();
}
