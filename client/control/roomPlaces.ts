import type { Message, MessageFields } from "../../common/messages.ts";
import type { DoneBy } from "../core/happening.ts";
import { makeListeners } from "../core/listeners.ts";
import { onConnect, onMessage, send } from "../core/room.ts";
import { keepUnheard } from "../core/unheard.ts";
import { onProject } from "../state/followedProject.ts";
import { presets, scopeChanged } from "../state/presetScope.ts";

/**
 * Where the room has its pads and path faders. It is known here whether or not they are on this page, so that one that
 * comes with a page of the score takes its place, and nobody is moved by its coming.
 *
 * While presets belong to the composition, each performer's hand moves this page's own alone.
 */
export type RoomPlace = Pick<MessageFields<"pos_sync">, "kind" | "uid" | "handleId" | "x" | "y" | "p" | "t"> &
  Partial<MessageFields<"pos_sync">>;

/** What the room knows the handle of a pad, or a fader, by. */
export type HandleName = Pick<RoomPlace, "kind" | "uid" | "handleId">;

const places = new Map<string, RoomPlace>();
/** The keys of what this page has told the room, as long as it may not have heard that. */
const unheard = keepUnheard<string>();
/** What the room knew as this page connected; null once that has been looked through. */
let knownToRoom: Set<string> | null = null;
/** Set while this page asks where everything is, since its hands move everybody's again. */
let isBack = false;

const listeners = makeListeners<[place: RoomPlace, by: DoneBy]>(
  "[control] What the room has moved stays here:",
);

/** Called with each place that the room tells. */
export const onRoomPlace = listeners.add;

/** Whether hands can move anything here: each pad and each fader goes by what the room tells. */
export const isAnythingMovable = listeners.isHeard;

const hands = makeListeners<[place: RoomPlace]>("[control] What gives way to a hand stays:");

/** Called when a performer moves something, here or elsewhere. */
export const onHandPlace = hands.add;

/** Where the handles of a pad, or a fader, are known to be. */
export function knownPlaces(kind: RoomPlace["kind"], uid: string): RoomPlace[] {
  return [...places.values()].filter((place) => place.kind === kind && place.uid === uid);
}

/** Remembers where something has gone of which the room hears by another message, as from a preset. */
export function notePlace(place: RoomPlace): void {
  const key = handleKey(place);
  places.set(key, place);
  unheard.drop(key);
}

/** Tells the room where a hand has moved something. */
export function tellPlace(place: RoomPlace): void {
  hands.tell(place);
  say(place);
}

function say(place: RoomPlace): void {
  notePlace(place);
  if (isShared()) unheard.add(handleKey(place), send("pos_sync", place), place.at);
}

/** Whether hands here move the pads and faders of all pages, and are moved by them. */
export function isShared(): boolean {
  return presets.presetScope !== "composition";
}

export function handleKey({ kind, uid, handleId }: HandleName): string {
  return JSON.stringify([kind, uid, handleId ?? null]);
}

function take(place: RoomPlace, by: DoneBy): void {
  notePlace(place);
  listeners.tell(place, by);
}

/** Takes the places that a newcomer is told. */
function takeUp(posSyncMap: Message<"pos_sync_snapshot">["posSyncMap"] = {}): void {
  if (!isShared()) return;
  for (const place of Object.entries(posSyncMap).flatMap(placesOf)) {
    knownToRoom?.add(handleKey(place));
    // Others may have moved it since a hand here did, of which they could not hear.
    if (unheard.givesWay(handleKey(place), place.at)) take(place, "nobody");
  }
}

type LastPosition = NonNullable<Message<"pos_sync_snapshot">["posSyncMap"]>[string];

function placesOf([uid, { kind, handles = {}, ...fader }]: [uid: string, last: LastPosition]): RoomPlace[] {
  if (kind === "o2p") return [{ ...fader, kind, uid }];
  if (kind !== "xy") return [];
  return Object.entries(handles).map(([handleId, at]) => ({ kind, uid, handleId, ...at }));
}

/** Tells the places that the room does not know: it has just been started, or could not be reached. */
function tellWhatIsNew(): void {
  const known = knownToRoom;
  knownToRoom = null;
  if (!known || !isShared()) return;
  for (const [key, place] of places) if (unheard.has(key) || !known.has(key)) say(place);
}

onConnect(() => {
  knownToRoom = new Set();
});
onMessage("pos_sync", ({ type, ...place }) => {
  if (!isShared() || (place.kind === "xy" && !place.handleId)) return;
  if (!unheard.givesWay(handleKey(place), place.at)) return;
  hands.tell(place);
  // A page that keeps silent towards outside software leaves it to the others to tell that.
  take(place, place.isHeard ? "elsewhere" : "everybody");
});
onMessage("pos_sync_snapshot", ({ posSyncMap }) => {
  takeUp(posSyncMap);
  if (isBack) tellWhatIsNew();
  isBack = false;
});
// Whoever has moved their own alone finds them where the others have them.
scopeChanged.on(() => {
  isBack = isShared() && send("pos_sync_request", {});
  if (isBack) knownToRoom = new Set();
});
// Everybody who comes gets it, after all that the room has kept for them.
onMessage("client_list", tellWhatIsNew);

// The room then tells where they are in the next piece.
onProject("another", () => {
  places.clear();
  unheard.clear();
});
