import "./audioObjects/editor/editing.ts";
import "./audioObjects/moveObjects.ts";
import "./audioObjects/objectHands.ts";
import "./audioObjects/playObjects.ts";
import "./audioObjects/selectionBox.ts";
import "./forScripts.ts";
import "./markers/markerPauses.ts";
import "./notes/noteGates.ts";
import "./triggers/soundsOfTriggers.ts";
import { initGainZone } from "./audioObjects/gainZone.ts";
import { initMarquee } from "./audioObjects/marquee.ts";
import { initPlaceControls } from "./audioObjects/placeControls.ts";
import { initCreating } from "./creating.ts";
import { initDoubleTaps } from "./doubleTaps.ts";
import { watchEditKeys } from "./editActs.ts";
import { initEditBar } from "./editBar.ts";
import { initEditMode } from "./editMode.ts";
import { initDrawing } from "./ink/ink.ts";
import { initMarkers } from "./markers/markers.ts";
import { holdOneTool } from "./oneTool.ts";
import "./pointers/pointerShare.ts";

/** Lets performers write on the score; once, at the start of its page. */
export function startContributions(): void {
  initEditMode();
  initCreating();
  initDoubleTaps();
  initGainZone();
  initMarquee();
  watchEditKeys();
  initDrawing();
  initEditBar();
  initMarkers();
  initPlaceControls();
  holdOneTool();
}
