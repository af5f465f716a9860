/*
 * Tells the preset engine how to handle control pads: capturing, applying, blending and reading
 * the places of their handles. Places are kept by pad uid, then by handle id. The work on live
 * pads goes through the shared xyPads registry, looked up at each call.
 */
import { clamp01, fieldsOf, isNumber, onTheWay } from "./engine/places.ts";
import type { Positions, PresetTarget } from "./engine/target.ts";
import { type HandlePlace, xyPads } from "./xyPads.ts";

/** Control pads, by their uids and handles. */
export const padTarget: PresetTarget<HandlePlace> = {
  name: "xy",
  label: "[controlXY]",
  events: "controlxy",
  kinds: { preset: "preset", sequence: "sequence", launcher: "launcher" },

  capture(only): Positions<HandlePlace> {
    const pads = Object.entries(xyPads).filter(([uid]) => only === undefined || uid === only);
    const places = pads.map(([uid, pad]) => [uid, pad.captureState()] as const);
    // Pads that report no handles are dropped, so an empty pad leaves no entry in a preset.
    return Object.fromEntries(places.filter(([, handles]) => Object.keys(handles).length > 0));
  },

  apply(uid, places) {
    xyPads[uid]?.applyPositions(places);
    // False tells the caller that no such pad is there and nothing was moved.
    return uid in xyPads;
  },

  between(from, to, progress) {
    // Without a known start, a handle sets out from the middle, 0.5, and its p from 0.
    const x = onTheWay(from?.x ?? 0.5, to.x, progress);
    const y = onTheWay(from?.y ?? 0.5, to.y, progress);
    return to.p === undefined ? { x, y } : { x, y, p: onTheWay(from?.p ?? 0, to.p, progress) };
  },

  readPlace(value) {
    const { x, y, p } = fieldsOf(value);
    // Both x and y must be numbers or the place is refused. A p that is no number is merely left
    // out.
    if (!isNumber(x) || !isNumber(y)) return null;
    return { x: clamp01(x), y: clamp01(y), ...(isNumber(p) && { p: clamp01(p) }) };
  },

  nameOf: (uid, handleId) => ({ kind: "xy", uid, handleId }),

  rests: (positions) =>
    Object.fromEntries(Object.entries(positions).map(([uid, handles]) => [uid, { handles }])),
};
