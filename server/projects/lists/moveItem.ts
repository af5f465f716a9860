import type { Point } from "../../../common/drawing/commonWay.ts";
import type { Move } from "../../../common/drawing/movedAlike.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";

/**
 * What a performer has added to a score, where its music has gone to another place of the drawing; null for what stays,
 * such as the notes on pages. `isDown` says that the score scrolls down the page.
 */
export function moveItem(item: JsonObject, { drawn, world }: Move, isDown: boolean): JsonObject | null {
  const { kind, placement, anchor, stroke } = item;
  if (isObject(anchor) && anchor["mode"] === "page") return null;
  if (kind === "stroke") {
    const points = isObject(stroke) ? stroke["points"] : null;
    return Array.isArray(points)
      ? { ...item, stroke: { ...Object(stroke), points: points.map(by(drawn)) } }
      : null;
  }
  if (!isObject(placement) || placement["space"] !== "score") return null;
  // A marker has one place, along the score.
  const way = kind === "marker" ? { x: isDown ? world.y : world.x, y: 0 } : world;
  return { ...item, placement: by(way)(placement) };
}

/** The same for a staff that performers have written into the score; the edits of others lie with their cues. */
export function moveStaff(cue: unknown, { drawn }: Move): unknown {
  const edits = isObject(cue) ? cue["edits"] : null;
  const written = isObject(edits) ? edits["written"] : null;
  if (!isObject(written) || written["drawing"] !== "score.svg") return cue;
  return { ...Object(cue), edits: { ...Object(edits), written: by(drawn)(written) } };
}

/** A place goes so far; what has none is left as it is. */
export function by(way: Point) {
  return <Place>(place: Place): Place => {
    if (!isObject(place)) return place;
    const { x, y } = place;
    return {
      ...place,
      ...(typeof x === "number" && { x: x + way.x }),
      ...(typeof y === "number" && { y: y + way.y }),
    };
  };
}
