import { watchFrame } from "../core/frame.ts";
import { onMessage } from "../core/room.ts";
import { onProject } from "../state/followedProject.ts";
import { project } from "../state/project.ts";
import { onRelocate } from "./jumps/relocate.ts";
import { onPlayState } from "./playState.ts";
import { NO_TIME, type RunningTime, readTime, runFrom, writeTime } from "./runningTime.ts";

/**
 * How long the room has performed since it began the score: through the rests that the score asks for, not while
 * somebody has stopped it. The room says so; a page without the room counts on by itself.
 */
let time: RunningTime = NO_TIME;

/** The room's word arrives a little early or late; the seconds on screen never go back for that. */
const UNSEEN_MS = 200;

export function performanceTime(now = performance.now()): number {
  return readTime(time, now);
}

function set(elapsed: number, isRunning: boolean): void {
  time = runFrom(elapsed, isRunning, performance.now());
}

/** Writes a time where it is shown, when its text has changed. */
export function writeClock(id: string, ms: number): void {
  const display = document.getElementById(id);
  const text = writeTime(ms);
  if (display && display.textContent !== text) display.textContent = text;
}

watchFrame("styles", ({ now }) => writeClock("transport-time", performanceTime(now)));
onProject("another", () => set(0, false));
onMessage("sync", ({ state }) => {
  // A server that has just been started will be told how long it has been, but not by who is about to open the piece anew.
  if (!state?.perfClock || (state.isNew && project._projectLoaded)) return;
  const { elapsed, running } = state.perfClock;
  const isNews = running !== (time.since !== null) || Math.abs(elapsed - performanceTime()) > UNSEEN_MS;
  if (isNews) set(elapsed, running);
});
onPlayState((playing, cause) => {
  if (cause !== "pause cue") set(performanceTime(), playing);
});
onRelocate(({ cause }) => {
  if (cause === "rewind") set(0, time.since !== null);
});
