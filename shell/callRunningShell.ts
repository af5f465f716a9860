import { mkdirSync, rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { dirname } from "node:path";

/**
 * Calls up the shell that listens at this path, and is then true. Otherwise listens there itself from now on.
 * A shell whose window was closed has no other door: without a tray, nobody could stop its server again.
 */
export async function callRunningShell(path: string, onCall: () => void): Promise<boolean> {
  const isTaken = await new Promise<boolean>((resolve) => {
    const call = connect(path);
    call.on("connect", () => {
      call.end();
      resolve(true);
    });
    call.on("error", () => resolve(false));
  });
  if (isTaken) return true;

  // A shell that was killed leaves its file behind.
  rmSync(path, { force: true });
  mkdirSync(dirname(path), { recursive: true });
  const door = createServer((call) => {
    call.on("error", () => {});
    call.resume();
    onCall();
  });
  door.on("error", (error) => console.warn("[shell] a second start will not find this one:", error.message));
  door.listen(path);
  door.unref();
  return false;
}
