import { publish } from "../core/pageGlobals.ts";

/** Where a fader stands on its path, 0..1, and how far it is turned, when it can be turned. */
export interface FaderPlace {
  readonly t: number;
  readonly p?: number;
}

/** By the faders' ids. */
export type FaderPlaces = Readonly<Record<string, FaderPlace>>;

/** What presets need of a fader: its cue's uid, by which the room knows it, and the path under it. */
export interface PathFaderEntry {
  readonly uid: string;
  readonly pathEl: SVGGraphicsElement;
  /** Where it is on its path, 0..1. */
  readonly curT: number;
  /** How far around its path fingers need the screen, in px. Reads a box. */
  reach(): number;
}

/** What presets need of a group of faders. */
export interface FaderGroup {
  readonly groupId: string;
  /** By their ids: that of the element, or else the cue's uid. */
  readonly faders: Readonly<Record<string, PathFaderEntry>>;
  captureState(): FaderPlaces;
  /**
   * From a preset, many times a second while it glides. The room is not told, signals and outside software are, and of
   * the place where it comes to rest in any case.
   */
  applyPositions(places: FaderPlaces): void;
}

/** The groups of the drawing by their ids. A group enters itself, and leaves with the drawing. */
export const faderGroups: Record<string, FaderGroup> = {};

publish({ _o2pTouchGroups: faderGroups });
