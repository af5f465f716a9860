import { isRecord } from "../../../common/isRecord.ts";
import type { Message } from "../../../common/messages.ts";
import type { HandleName } from "../../control/roomPlaces.ts";

/** By pad or group of faders, then by handle or fader. */
export type Positions<Place> = Readonly<Record<string, Readonly<Record<string, Place>>>>;

/** What presets move: all pads of the score, or all groups of faders. */
export interface PresetTarget<Place> {
  readonly name: "xy" | "o2p";
  /** Before what is logged. */
  readonly label: string;
  /** Begins the names of the window's events about them. */
  readonly events: "controlxy" | "o2p";
  /** Under which presets, sequences and launchers are kept. */
  readonly kinds: { readonly preset: string; readonly sequence: string; readonly launcher: string };
  /** Where they are; of one alone when it is named. */
  capture(only?: string): Positions<Place>;
  /** Puts one pad or group there, without telling the room. False when the page has none of that name. */
  apply(uid: string, places: Readonly<Record<string, Place>>): boolean;
  /** A place on the way; from one that is not known, it sets out in the middle. */
  between(from: Place | undefined, to: Place, progress: number): Place;
  /** Null for what is no place. */
  readPlace(value: unknown): Place | null;
  /** What the room knows a handle of a pad by, or a fader of a group; null for what is not here. */
  nameOf(uid: string, id: string): HandleName | null;
  /** Where handles and faders rest, by the uids that the room knows, for those who join later. */
  rests(positions: Positions<Place>): NonNullable<Message<"xy_preset_sync">["rests"]>;
}

/** What a file, a message or a script says of positions. Whatever is none is left out. */
export function readPositions<Place>(
  value: unknown,
  readPlace: (value: unknown) => Place | null,
): Positions<Place> {
  const entries = entriesOf(value).flatMap(([uid, places]) => {
    if (uid === "_meta") return [];
    const read = entriesOf(places).flatMap(([id, place]) => {
      const known = readPlace(place);
      return known ? [[id, known] as const] : [];
    });
    return read.length > 0 ? [[uid, Object.fromEntries(read)] as const] : [];
  });
  return Object.fromEntries(entries);
}

/** The positions of those handles and faders that are chosen. */
export function onlyOf<Place>(
  positions: Positions<Place>,
  isChosen: (id: string, uid: string) => boolean,
): Positions<Place> {
  const entries = Object.entries(positions).map(([uid, places]) => {
    const chosen = Object.entries(places).filter(([id]) => isChosen(id, uid));
    return [uid, Object.fromEntries(chosen)] as const;
  });
  return Object.fromEntries(entries.filter(([, places]) => Object.keys(places).length > 0));
}

function entriesOf(value: unknown): [string, unknown][] {
  return isRecord(value) ? Object.entries(value) : [];
}
