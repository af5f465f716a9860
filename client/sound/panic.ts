import { makeListeners } from "../core/listeners.ts";
import { onMessage } from "../core/room.ts";
import { stopAllSounds } from "../engine/sounds.ts";
import { allBuses } from "./graph/buses.ts";

/** Seconds in which everything falls silent. */
export const PANIC_FADE = 0.15;

const listeners = makeListeners("[audio] Something sounds on after a panic:");

/** Called at a panic, for what goes on sounding after a stop: tails, and whatever begins sounds by itself. */
export const onPanic = listeners.add;

/** Silence on this page, half a second later at most. What is played from now on sounds as ever. */
export function panic(): void {
  console.log("[AUDIO] Global STOP triggered");
  listeners.tell();
  stopAllSounds(PANIC_FADE);
  setTimeout(() => {
    for (const bus of allBuses()) bus.hush();
  }, PANIC_FADE * 1000);
}

onMessage("kill_audio", ({ requestedBy = "(unknown)" }) => {
  console.log(`[socket] kill_audio received (requested by ${requestedBy})`);
  panic();
});
