import { publish } from "../../core/pageGlobals.ts";
import { onConnect, onMessage, send } from "../../core/room.ts";
import { makeServerClock } from "./makeServerClock.ts";

const BURST_COUNT = 6;
const BURST_GAP_MS = 150;
const STEADY_GAP_MS = 4000;

export const serverClock = makeServerClock(() => performance.now());

let nextPing: ReturnType<typeof setTimeout> | undefined;
let pingsSent = 0;

/** Begins with nothing but the room's word on every new connection. */
function startServerClock(): void {
  serverClock.restart();
  settleServerClock();
}

/**
 * Pings in a burst that settles the estimate, then now and then. A page that is busy reads the answers late, so
 * it asks again once it is at rest.
 */
export function settleServerClock(): void {
  stopServerClock();
  pingsSent = 0;
  ping();
}

function ping(): void {
  if (send("time_ping", { t0: performance.now() })) serverClock.countPing();
  pingsSent += 1;
  nextPing = setTimeout(ping, pingsSent < BURST_COUNT ? BURST_GAP_MS : STEADY_GAP_MS);
}

function stopServerClock(): void {
  clearTimeout(nextPing);
}

onConnect(startServerClock);
onMessage("sync", ({ isInitialSync, at }) => {
  if (isInitialSync && at !== undefined) serverClock.hearFirstWord(at);
});
onMessage("time_pong", (message) => serverClock.onTimePong(message));
publish({ serverClock });
