import { makeListeners } from "./listeners.ts";
import { wordsOfRoom } from "./room.ts";

/** How often is looked whether the room has spoken. It speaks as often. */
const LOOK_MS = 250;
/** After so many looks without a word, the line is lost. Time does not count: a page that stalls hears nothing either. */
const PATIENCE = 6;

const changes = makeListeners<[isLost: boolean]>("[WS] A lost line was not shown:");

let quietLooks = 0;
let known: number | null = null;

/** True as soon as the room has not been heard for a second and a half, long before the connection is given up. */
export const isLineLost = (): boolean => quietLooks >= PATIENCE;

export const onLine = changes.add;

/** To be called once, as the page joins the room. */
export function watchLine(): void {
  setInterval(look, LOOK_MS);
}

function look(): void {
  const words = wordsOfRoom();
  const wasLost = isLineLost();
  quietLooks = words === null || words !== known ? 0 : quietLooks + 1;
  known = words;
  if (isLineLost() !== wasLost) changes.tell(!wasLost);
}
