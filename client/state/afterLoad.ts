import type { Scope } from "../core/scope.ts";
import { afterFrames } from "../core/waitForFrames.ts";
import { makePageEvent } from "../core/windowEvents.ts";
import { project } from "./project.ts";

/** The load of a project has ended, well or not. */
export const projectLoaded = makePageEvent<{ readonly project: string }>("velmora:project-loaded");

/**
 * For what a score wants to look like at its opening: the end of a load brings back how this device has shown it last,
 * and would undo what was done before. Runs so many frames later, unless the scope has ended.
 */
export function afterLoad({ signal, add }: Scope, frames: number, task: () => void): void {
  const attempt = () => signal.aborted || task();
  const begin = () => (frames > 0 ? afterFrames(frames, attempt) : attempt());
  if (project._projectLoaded) {
    begin();
    return;
  }
  const leave = projectLoaded.on(() => {
    leave();
    begin();
  });
  add(leave);
}
