import type { Scope } from "../core/scope.ts";
import { afterFrames } from "../core/waitForFrames.ts";
import { makePageEvent } from "../core/windowEvents.ts";
import { project } from "./project.ts";

/** The load of a project has ended, well or not. */
export const projectLoaded = makePageEvent<{ readonly project: string }>("velmora:project-loaded");

/**
 * For what a score wants to look like at its opening: the end of a load brings back how this device has shown it last,
 * and would undo what was done before. Runs so many frames after that, or at once when it is over, unless the scope has
 * ended.
 */
export function afterLoad({ signal, add }: Scope, frames: number, task: () => void): void {
  if (project._projectLoaded) {
    task();
    return;
  }
  const leave = projectLoaded.on(() => {
    leave();
    afterFrames(frames, () => signal.aborted || task());
  });
  add(leave);
}
