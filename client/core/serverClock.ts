import { makeServerClock } from "./makeServerClock.ts";
import { publish } from "./pageGlobals.ts";
import { onConnect, onMessage, send } from "./room.ts";

const BURST_COUNT = 6;
const BURST_GAP_MS = 150;
const STEADY_GAP_MS = 4000;

export const serverClock = makeServerClock(() => performance.now());

let nextPing: ReturnType<typeof setTimeout> | undefined;
let pingsSent = 0;

/** On a new connection, all that is known of the clock is the room's word, until pings are answered. */
function startServerClock(): void {
  serverClock.restart();
  settleServerClock();
}

/** Pings in a burst that settles the estimate, then now and then. A busy page reads answers late, and asks again at rest. */
export function settleServerClock(): void {
  clearTimeout(nextPing);
  pingsSent = 0;
  ping();
}

function ping(): void {
  if (send("time_ping", { t0: performance.now() })) serverClock.countPing();
  pingsSent += 1;
  nextPing = setTimeout(ping, pingsSent < BURST_COUNT ? BURST_GAP_MS : STEADY_GAP_MS);
}

onConnect(startServerClock);
onMessage("sync", ({ at }) => {
  if (at !== undefined) serverClock.hearWord(at);
});
onMessage("time_pong", (message) => serverClock.onTimePong(message));
publish({ serverClock });
