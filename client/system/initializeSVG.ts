import { publish } from "../core/pageGlobals.ts";
import { settleDomForPropagate } from "../core/waitForFrames.ts";

/** Turns a mounted drawing into a playable score. */
export async function initializeSVG(_svg: SVGSVGElement): Promise<void> {
  await settleDomForPropagate();
}

publish({ initializeSVG });
