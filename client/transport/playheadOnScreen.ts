import { publish } from "../core/pageGlobals.ts";
import { readScoreRuler } from "../score/worldCoords.ts";
import { geometry } from "../state/geometry.ts";
import { ownTransport } from "../state/transport.ts";

/** Puts the playhead where its line now stands in the score, for project scripts that move the drawing themselves. */
export function ensureWindowPlayheadX(): void {
  const ruler = readScoreRuler();
  if (!ruler) return;
  const { playheadOffsetRatio: share } = geometry;
  const line = new DOMPoint(innerWidth * share, innerHeight * share);
  const { x, y } = line.matrixTransform(ruler.toWorld);
  ownTransport.playheadX = ruler.vertical ? y : x;
}

publish({ ensureWindowPlayheadX });
