import { cueState } from "../state/cueState.ts";
import { geometry } from "../state/geometry.ts";
import { ownTransport as transport } from "../state/transport.ts";
import { movePlayhead, relocate } from "../transport/jumps/relocate.ts";
import { checkCueTriggers } from "./checkCueTriggers.ts";
import { assignCues } from "./scanCues.ts";

/** A score of 1000 world units, shown at half its size, with the playhead at 0 and its cues scanned. */
export async function openScore(
  drawing: string,
  shape: Partial<typeof geometry> = {},
): Promise<SVGSVGElement> {
  const vertical = shape.scrollMode === "vertical";
  const [box, size] = vertical ? ["0 0 100 1000", [50, 500]] : ["0 0 1000 100", [500, 50]];
  document.body.innerHTML = `<div id="scoreContainer" style="width: 300px; height: 300px; overflow: hidden">
    <div id="scrollStage"><div id="scoreInner">
      <svg id="score" viewBox="${box}" style="display: block; width: ${size[0]}px; height: ${size[1]}px">${drawing}</svg>
    </div></div></div>`;
  const defaults = { scrollMode: "horizontal", scrollReversed: false } as const;
  const scoreContainer = document.getElementById("scoreContainer");
  Object.assign(geometry, { ...defaults, scoreWidth: 1000, scoreContainer, ...shape });
  cueState.cues = [];
  const svg = document.querySelector<SVGSVGElement>("#score")!;
  await assignCues(svg, cueState.cues);
  jump(geometry.scrollReversed ? 1000 : 0);
  return svg;
}

/** Lets the playhead jump, and looks once at where it has landed. */
export function jump(x: number): void {
  relocate({ x, cause: "script" });
  checkCueTriggers();
}

/** Lets the playhead play on through these positions, one frame each. */
export function play(...positions: number[]): void {
  for (const x of positions) {
    transport.speedMultiplier = 1;
    movePlayhead(x);
    checkCueTriggers();
  }
}
