import type { Scope } from "../core/scope.ts";
import { afterFrames } from "../core/waitForFrames.ts";
import { project } from "./project.ts";

/**
 * For what a score wants to look like at its opening: the end of a load brings back how this device has shown it last,
 * and would undo what was done before. Runs so many frames later, unless the scope has ended.
 */
export function afterLoad({ signal }: Scope, frames: number, task: () => void): void {
  const begin = () => afterFrames(frames, () => signal.aborted || task());
  if (project._projectLoaded) begin();
  else window.addEventListener("velmora:project-loaded", begin, { once: true, signal });
}
