import { publish } from "../../core/pageGlobals.ts";
import { nextFrames, settleDomForPropagate } from "../../core/waitForFrames.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { PROPAGATE_SELECTOR } from "../../score/macros/propagateSource.ts";
import { cueState } from "../../state/cueState.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { updateLoader } from "../../ui/loadOverlay.ts";

/** Turns a mounted drawing into a playable score. */
export async function initializeSVG(svg: SVGSVGElement): Promise<void> {
  const groups = svg.querySelectorAll(PROPAGATE_SELECTOR).length;
  updateLoader(`Expanding propagate groups (${groups})…`, 35);
  await settleDomForPropagate();
  await expandDrawing(svg);
  await showStage("Registering cues…", 50);
  await assignCues(svg, cueState.cues);
  await showStage("Setting up the score…", 75);
  await reachMoment("drawn");
}

/** Without a frame between them, a long load would show one frozen message. */
async function showStage(message: string, progress: number): Promise<void> {
  updateLoader(message, progress);
  await nextFrames(1);
}

publish({ initializeSVG });
