import { publish } from "../core/pageGlobals.ts";
import { onConnect, onMessage, send } from "../core/room.ts";
import { makeServerClock } from "./makeServerClock.ts";

const BURST_COUNT = 6;
const BURST_GAP_MS = 150;
const STEADY_GAP_MS = 4000;

export const serverClock = makeServerClock(() => performance.now());

let nextPing: ReturnType<typeof setTimeout> | undefined;

/** Pings on every new connection: a burst that settles the estimate, then now and then. */
export function startServerClock(): void {
  stopServerClock();
  serverClock.restart();
  let sent = 0;
  const ping = () => {
    if (send("time_ping", { t0: performance.now() })) serverClock.countPing();
    sent += 1;
    nextPing = setTimeout(ping, sent < BURST_COUNT ? BURST_GAP_MS : STEADY_GAP_MS);
  };
  ping();
}

export function stopServerClock(): void {
  clearTimeout(nextPing);
}

onConnect(startServerClock);
onMessage("time_pong", (message) => serverClock.onTimePong(message));
publish({ serverClock });
