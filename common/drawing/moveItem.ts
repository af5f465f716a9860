import { isRecord } from "../isRecord.ts";
import type { Point } from "./commonWay.ts";
import type { Move } from "./movedAlike.ts";
import { isMusicWay, type MusicWay, wayBetween } from "./musicWay.ts";

type Fields = Readonly<Record<string, unknown>>;

/**
 * What a performer has added to a score, where its music has gone to another place of the drawing; null for what stays,
 * such as the notes on pages.
 */
export function moveItem(item: Fields, { drawn, world, along }: MusicWay): Fields | null {
  const { kind, placement, anchor, stroke } = item;
  if (isRecord(anchor) && anchor["mode"] === "page") return null;
  if (kind === "stroke") {
    const points = isRecord(stroke) ? stroke["points"] : null;
    return Array.isArray(points)
      ? { ...item, stroke: { ...Object(stroke), points: points.map(by(drawn)) } }
      : null;
  }
  if (!isRecord(placement) || placement["space"] !== "score") return null;
  return { ...item, placement: by(kind === "marker" ? along : world)(placement) };
}

/** An item that says where the music was as it got its place, as it belongs into a list where that is `now`. */
export function bringToMusic<Item extends object>(item: Item, now: MusicWay | undefined): Item {
  if (!now || !("music" in item) || !isMusicWay(item.music)) return item;
  const { music, ...fields } = item;
  // No kind of item loses or changes any other field.
  return (moveItem(fields, wayBetween(music, now)) ?? fields) as Item;
}

/** The same for a staff that performers have written into the score; the edits of others lie with their cues. */
export function moveStaff(cue: unknown, { drawn }: Move): unknown {
  const edits = isRecord(cue) ? cue["edits"] : null;
  const written = isRecord(edits) ? edits["written"] : null;
  if (!isRecord(written) || written["drawing"] !== "score.svg") return cue;
  return { ...Object(cue), edits: { ...Object(edits), written: by(drawn)(written) } };
}

/** A place goes so far; what has none is left as it is. */
function by(way: Point) {
  return <Place>(place: Place): Place => {
    if (!isRecord(place)) return place;
    const { x, y } = place;
    return {
      ...place,
      ...(typeof x === "number" && { x: x + way.x }),
      ...(typeof y === "number" && { y: y + way.y }),
    };
  };
}
