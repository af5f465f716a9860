import { existsSync, realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { handOver } from "../tools/handOver.mjs";
import { appFolder } from "./appFolder.ts";
import { isProjectFolder } from "./projects/isProjectFolder.ts";
import { listFolder } from "./projects/listFolder.ts";

/**
 * Some systems keep the user's home when an administrator starts the server. Its user could change nothing of what it
 * wrote there: so it goes on as that user, and gives back what earlier starts have left in the user's own folders, wherever
 * they lie. Where others have the program or the projects, it stays the administrator's.
 */
export async function goOnAsUser(projectsDir: string, settingsDir: string): Promise<void> {
  if (process.getuid?.() !== 0) return;
  const home = homedir();
  const { uid, gid } = statSync(home, { throwIfNoEntry: false }) ?? { uid: 0, gid: 0 };
  if (uid === 0) return;
  const folders = [projectsDir, settingsDir];
  for (const named of [...folders, join(home, ".npm")].filter(existsSync)) {
    // A link may lead into somebody else's folder, and the home holds much that the server has not written.
    const folder = realpathSync(named);
    if (folder === realpathSync(home) || userOf(folder) !== uid) continue;
    if (named === projectsDir) await handOverProjects(folder, { uid, gid });
    else handOver(folder, { uid, gid });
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

/** Any folder may have been chosen to keep the projects in, such as a whole disk, with an administrator's backups beside them. */
async function handOverProjects(folder: string, owner: { uid: number; gid: number }): Promise<void> {
  handOver(folder, owner, 0);
  for (const name of (await listFolder(folder).catch(() => null))?.folders ?? [])
    if (await isProjectFolder(join(folder, name))) handOver(join(folder, name), owner);
}

/** The user of a folder. Where an administrator has made it, whoever has the one around it. */
function userOf(folder: string): number {
  const uid = ownerOf(folder);
  return uid === 0 && folder !== dirname(folder) ? userOf(dirname(folder)) : uid;
}

/** The owner of a folder; of one that is still to be made, whoever has the folder around it. */
function ownerOf(folder: string): number {
  const uid = statSync(folder, { throwIfNoEntry: false })?.uid;
  return uid ?? ownerOf(dirname(folder));
}
