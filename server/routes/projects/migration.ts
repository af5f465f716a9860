/*
 * Finds projects in the demos folder that are not demos, and moves them to the user's projects
 * folder on request. Listing and moving both look at the disk anew, so a name already taken there
 * is marked in the list and skipped in the move.
 */
import { join, resolve } from "node:path";
import type { FastifyInstance } from "fastify";
import { isThere } from "../../projects/isThere.ts";
import { moveEntry } from "../../projects/moveEntry.ts";
import { makeUserDir, type ProjectFolders } from "../../projects/projectsFolder.ts";
import { hostOnly } from "../requests/hostDoor.ts";
import { listProjectsIn } from "./listProjects.ts";

/**
 * Projects that somebody made inside the program's own folder are lost with its next version. They can move
 * to the user's projects folder; what comes with the program stays.
 */
export function serveMigration(
  http: FastifyInstance,
  folders: ProjectFolders,
  letGoOfProjects: () => Promise<void>,
): void {
  const strays = async () => {
    // With one folder for both, each project would collide with itself.
    if (resolve(folders.userDir) === resolve(folders.demosDir)) return [];
    // The prefix alone decides: `demo-sea` stays, `Tide` is offered.
    const names = (await listProjectsIn(folders.demosDir)).filter((name) => !name.startsWith("demo-"));
    return Promise.all(
      names.map(async (name) => ({ name, collides: await isThere(join(folders.userDir, name)) })),
    );
  };

  http.get("/api/migratable-projects", async () => ({
    userProjectsDir: folders.userDir,
    projects: await strays(),
  }));

  http.post("/api/migrate-projects", { onRequest: hostOnly }, async () => {
    const moved: string[] = [];
    const skipped: { name: string; reason: string }[] = [];
    await makeUserDir(folders);
    // Projects are let go of before the first one moves, and only after the target folder is sure
    // to exist.
    await letGoOfProjects();
    for (const { name, collides } of await strays()) {
      if (collides) {
        skipped.push({ name, reason: "the projects folder already has a project of this name" });
        continue;
      }
      // One project that cannot move does not stop the others. It is reported as skipped, and the
      // answer is still ok.
      try {
        await moveEntry(join(folders.demosDir, name), join(folders.userDir, name));
        moved.push(name);
      } catch (error) {
        console.error(`[projects] Could not move "${name}":`, error);
        skipped.push({ name, reason: error instanceof Error ? error.message : String(error) });
      }
    }
    return { ok: true, moved, skipped, userProjectsDir: folders.userDir };
  });
}
