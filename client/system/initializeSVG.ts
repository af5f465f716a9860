/*
 * Prepares a mounted SVG in three awaited steps, whose order matters: cues are looked for only
 * once the DOM has settled and the drawing is expanded.
 */
import { publish } from "../core/pageGlobals.ts";
import { settleDomForPropagate } from "../core/waitForFrames.ts";
import { assignCues } from "../cues/scanCues.ts";
import { expandDrawing } from "../score/expandDrawing.ts";
import { cueState } from "../state/cueState.ts";

/** Turns a mounted drawing into a playable score. */
export async function initializeSVG(svg: SVGSVGElement): Promise<void> {
  await settleDomForPropagate();
  await expandDrawing(svg);
  await assignCues(svg, cueState.cues);
}

publish({ initializeSVG });
