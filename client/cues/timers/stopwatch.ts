import type { MessageFields } from "../../../common/messages.ts";
import { onMessage, send } from "../../core/room.ts";
import { serverClock } from "../../core/serverClock.ts";
import { onProject } from "../../state/followedProject.ts";
import { performanceTime } from "../../transport/performanceTime.ts";
import { type RunningTime, readTime, runFrom } from "../../transport/runningTime.ts";

type StopwatchAction = MessageFields<"stopwatch_control">["action"];

/** The room's one stopwatch. It tells the time of the performance until somebody takes it in hand. */
let inHand: RunningTime | null = null;

export function readStopwatch(now = performance.now()): number {
  return inHand ? readTime(inHand, now) : performanceTime(now);
}

export function isStopwatchInHand(): boolean {
  return inHand !== null;
}

export function isStopwatchRunning(): boolean {
  return inHand?.since != null;
}

/** Starts, stops or clears the stopwatch for everybody. */
export function controlStopwatch(action: StopwatchAction): void {
  const elapsed = action === "reset" || !inHand ? 0 : readStopwatch();
  obey(action, elapsed);
  send("stopwatch_control", { action, elapsed });
}

/** To be called as the score goes back to its start. As long as nobody has the stopwatch in hand, it does so by itself. */
export function resetStopwatch(): void {
  if (inHand) controlStopwatch("reset");
}

function obey(action: StopwatchAction, elapsed: number): void {
  inHand = runFrom(action === "reset" ? 0 : elapsed, action === "start", performance.now());
}

/** How long a message was on its way here, in ms. The devices' own clocks may be minutes apart, so they have no say. */
function sinceSent(): number {
  return (serverClock.debugInfo().rttMs ?? 0) / 2;
}

onProject("another", () => {
  inHand = null;
});
onMessage("stopwatch_control", ({ action, elapsed = 0 }) => {
  obey(action, elapsed + (action === "start" ? sinceSent() : 0));
});
onMessage("sw_panel_sync", ({ running, elapsed }) => {
  obey(running ? "start" : "pause", elapsed + (running ? sinceSent() : 0));
});
