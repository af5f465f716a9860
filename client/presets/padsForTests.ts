import { type HandlePlaces, xyPads } from "./xyPads.ts";

/** Where the handles of the pads are, by their uids. */
export type PadPlaces = Record<string, HandlePlaces>;

/** Pads that only remember where their two handles, a and b, have been put. */
export function addPadsForTests(...uids: string[]): PadPlaces {
  const places: PadPlaces = {};
  for (const uid of uids) {
    places[uid] = { a: { x: 0, y: 0 }, b: { x: 0, y: 0 } };
    xyPads[uid] = {
      uid,
      handles: ["a", "b"],
      setPosition: () => {},
      applyPositions: (moved) => {
        places[uid] = { ...places[uid], ...moved };
      },
      captureState: () => places[uid]!,
      getBounds: () => ({ x: 0, y: 0, width: 1, height: 1 }),
    };
  }
  return places;
}
