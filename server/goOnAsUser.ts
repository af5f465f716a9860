import { existsSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { handOver } from "../tools/handOver.mjs";
import { appFolder } from "./appFolder.ts";

/**
 * Some systems keep the user's home when an administrator starts the server. Its user could change nothing of what it
 * wrote there: so it goes on as that user, and gives back what earlier starts have left in the user's own folders, wherever
 * they lie. Where others have the program or the projects, it stays the administrator's.
 */
export function goOnAsUser(folders: readonly string[]): void {
  if (process.getuid?.() !== 0) return;
  const home = homedir();
  const { uid, gid } = statSync(home, { throwIfNoEntry: false }) ?? { uid: 0, gid: 0 };
  if (uid === 0) return;
  for (const named of [...folders, join(home, ".npm")].filter(existsSync)) {
    // A link may lead into somebody else's folder, and the home holds much that the server has not written.
    const folder = realpathSync(named);
    if (folder !== realpathSync(home) && userOf(folder) === uid) handOver(folder, { uid, gid });
  }
  if (![appFolder, ...folders].every((folder) => ownerOf(folder) === uid)) return;
  try {
    // Unknown to the types. Without their groups, users have no MIDI devices.
    (process as typeof process & { initgroups?(uid: number, gid: number): void }).initgroups?.(uid, gid);
  } catch {
    // A container may know nobody by this number.
    process.setgroups?.([gid]);
  }
  process.setgid?.(gid);
  process.setuid?.(uid);
}

/** Of a folder that an administrator has made: whoever has the one around it. */
function userOf(folder: string): number {
  const uid = ownerOf(folder);
  return uid === 0 && folder !== dirname(folder) ? userOf(dirname(folder)) : uid;
}

/** Of one that is still to be made: whoever has the folder around it. */
function ownerOf(folder: string): number {
  const uid = statSync(folder, { throwIfNoEntry: false })?.uid;
  return uid ?? ownerOf(dirname(folder));
}
