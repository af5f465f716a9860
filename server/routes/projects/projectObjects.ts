/** What a project remembers as one object each: preferences, and what is shown. */
import { stat } from "node:fs/promises";
import type { FastifyInstance } from "fastify";
import { isShallow } from "../../../common/isShallow.ts";
import { isObject, type JsonObject } from "../../jsonObject.ts";
import { IN_ONE_GO } from "../../limits.ts";
import { isThere } from "../../projects/isThere.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { makeTurns } from "../../projects/takingTurns.ts";
import { versionName } from "../replies/sendFile.ts";
import { sendOnlyFile } from "../replies/staticFiles.ts";
import { replaceObjectFile } from "../requests/objectFile.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";

type OfProject = { Params: { project: string } };

export function serveProjectObjects(
  http: FastifyInstance,
  paths: ProjectPaths,
  preferencesSaved: (project: string) => void,
): void {
  const turns = makeTurns();
  /** What is shown on demos as they came: that alone makes nobody a copy of one. */
  const shownOnDemos = new Map<string, JsonObject>();
  // Passes the name through `existingProject` before a path is made of it, so both objects are
  // refused alike for an unknown project.
  const fileOf = async (project: unknown, name: string) => {
    const known = await existingProject(paths, project);
    return paths.resolveProjectFile(known, name);
  };

  /** `madeFrom` names the version that the new one was made from, as the file's "ETag" does; empty for none. */
  http.post<OfProject & { Querystring: { madeFrom?: string } }>(
    "/save-preferences/:project",
    { bodyLimit: IN_ONE_GO.bytes },
    async ({ params, query: { madeFrom }, body }) => {
      const file = await fileOf(params.project, "preferences.json");
      const preferences = wholeObject(body);
      // The comparison and the writing share one turn per file. If two pages both made their
      // settings from the same version, the first save changes the version and the second gets 409
      // instead of overwriting it. Without `madeFrom` nothing is compared, and the save goes
      // through.
      await turns.take(file, async () => {
        if (madeFrom !== undefined && madeFrom !== (await versionOf(file)))
          throw new Refusal(409, "Somebody else has just changed the settings.");
        await replaceObjectFile(file, preferences);
      });
      // Reached only after the file has been replaced, so a refused or failed save is not
      // announced.
      preferencesSaved(params.project);
      return { ok: true };
    },
  );

  http.get<OfProject>("/api/ui-state/:project", async (request, reply) => {
    const file = await fileOf(request.params.project, "ui-state.json");
    // A file on disk goes before what is remembered in memory; with neither, the answer is an
    // empty object.
    if (await isThere(file)) return sendOnlyFile(request, reply, file);
    return shownOnDemos.get(request.params.project) ?? {};
  });
  http.post<OfProject>(
    "/api/ui-state/:project",
    { bodyLimit: IN_ONE_GO.bytes, config: { leavesDemos: true } },
    async ({ params: { project }, body }) => {
      const file = await fileOf(project, "ui-state.json");
      // For a shipped project the object stays in memory, so it is gone when the server restarts,
      // and a later one takes its place.
      if (await paths.isShipped(project)) shownOnDemos.set(project, wholeObject(body));
      else await replaceObjectFile(file, wholeObject(body));
      return { ok: true };
    },
  );
}

/**
 * Built from size and time of change, not from the content. A missing file gives the empty string,
 * which is how a first save can say that it was made from none.
 */
async function versionOf(textFile: string): Promise<string> {
  const found = await stat(textFile).catch(() => undefined);
  return found ? versionName({ size: found.size, modified: found.mtimeMs }, true) : "";
}

/**
 * Returns the same object that came in, or throws a refusal with 400, so callers can store the
 * result without looking at it again.
 */
export function wholeObject(body: unknown): JsonObject {
  if (!isObject(body)) throw new Refusal(400, "The request must hold one JSON object.");
  if (!isShallow(body)) throw new Refusal(400, "The object is nested too deeply.");
  return body;
}
