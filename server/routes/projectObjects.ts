/** What a project remembers as one object each: preferences, and what is shown. */
import type { FastifyInstance } from "fastify";
import { isShallow } from "../../common/isShallow.ts";
import { isObject, type JsonObject } from "../jsonObject.ts";
import type { ProjectPaths } from "../projects/projectPaths.ts";
import { existingProject } from "./existingProject.ts";
import { MEGABYTE } from "./makeHttp.ts";
import { readObjectFile, replaceObjectFile } from "./objectFile.ts";
import { Refusal } from "./refusal.ts";

type OfProject = { Params: { project: string } };

export function serveProjectObjects(
  http: FastifyInstance,
  paths: ProjectPaths,
  preferencesSaved: (project: string) => void,
): void {
  const fileOf = async (project: unknown, name: string) => {
    const known = await existingProject(paths, project);
    return paths.resolveProjectFile(known, name);
  };

  http.post<OfProject>("/save-preferences/:project", { bodyLimit: MEGABYTE }, async ({ params, body }) => {
    await replaceObjectFile(await fileOf(params.project, "preferences.json"), wholeObject(body));
    preferencesSaved(params.project);
    return { ok: true };
  });

  http.get<OfProject>("/api/ui-state/:project", async ({ params }) => {
    return (await readObjectFile(await fileOf(params.project, "ui-state.json"))) ?? {};
  });
  http.post<OfProject>("/api/ui-state/:project", { bodyLimit: 10 * MEGABYTE }, async ({ params, body }) => {
    await replaceObjectFile(await fileOf(params.project, "ui-state.json"), wholeObject(body));
    return { ok: true };
  });
}

export function wholeObject(body: unknown): JsonObject {
  if (!isObject(body)) throw new Refusal(400, "The request must hold one JSON object.");
  if (!isShallow(body)) throw new Refusal(400, "The object is nested too deeply.");
  return body;
}
