import { publish } from "../core/pageGlobals.ts";

/** Where a handle of a pad stands: 0..1 across, 0..1 upwards, and how far it is turned, when it can be turned. */
export interface HandlePlace {
  readonly x: number;
  readonly y: number;
  readonly p?: number;
}

/** By the handles' ids. */
export type HandlePlaces = Readonly<Record<string, HandlePlace>>;

/** What presets need of a pad. */
export interface XYPadEntry {
  readonly uid: string;
  readonly handles: readonly string[];
  /** From outside: a muted handle stays where it is. The room is not told, signals and outside software are. */
  setPosition(handleId: string, x: number, y: number, p?: number): void;
  /** Moves handles many times a second while they glide. Like `setPosition`, but the room hears where they come to rest. */
  applyPositions(places: HandlePlaces): void;
  captureState(): HandlePlaces;
  getBounds(): { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
}

/** The pads of the drawing by their uids. A pad enters itself, and leaves with the drawing. */
export const xyPads: Record<string, XYPadEntry> = {};

publish({ _controlXYPads: xyPads });
