import { publish } from "../../core/pageGlobals.ts";
import { nextFrames, settleDomForPropagate } from "../../core/waitForFrames.ts";
import { assignCues } from "../../engine/scanCues.ts";
import { expandDrawing } from "../../score/macros/expandDrawing.ts";
import { PROPAGATE_SELECTOR } from "../../score/macros/propagateSource.ts";
import { cueState } from "../../state/cueState.ts";
import { reachMoment } from "../../state/projectLife.ts";
import { updateLoader } from "../../ui/loadOverlay.ts";

/** Milliseconds after which a page without a new frame seems to stand still. */
const STANDS_STILL_MS = 150;

/** Turns a mounted drawing into a playable score. */
export async function initializeSVG(svg: SVGSVGElement): Promise<void> {
  const showStage = makeStages();
  const groups = svg.querySelectorAll(PROPAGATE_SELECTOR).length;
  updateLoader(`Expanding propagate groups (${groups})…`, 35);
  if (groups > 0) await settleDomForPropagate();
  await expandDrawing(svg);
  await showStage("Registering cues…", 50);
  await assignCues(svg, cueState.cues);
  await showStage("Setting up the score…", 75);
  await reachMoment("drawn");
}

/** Says how far a load is, with a frame now and then to show it: each paints the whole score, so a short load has none. */
function makeStages(): (message: string, progress: number) => Promise<void> {
  let seen = performance.now();
  return async (message, progress) => {
    updateLoader(message, progress);
    if (performance.now() - seen < STANDS_STILL_MS) return;
    await nextFrames(1);
    seen = performance.now();
  };
}

publish({ initializeSVG });
