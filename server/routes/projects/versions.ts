/** Earlier states of a project's score. */
import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import type { Scores } from "../../projects/score/scores.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";

type OfProject = { Params: { project: string } };

export function serveVersions(http: FastifyInstance, paths: ProjectPaths, scores: Scores): void {
  http.get<OfProject>("/api/versions/:project", async ({ params }) => {
    return { ok: true, versions: await scores.versions(await existingProject(paths, params.project)) };
  });

  http.post<OfProject>("/api/versions/:project/restore", async ({ params, body }) => {
    const isRestored = await scores.restore(
      await existingProject(paths, params.project),
      textOf(body, "file"),
    );
    if (!isRestored) throw new Refusal(404, "There is no such version.");
    return { ok: true };
  });

  http.post<OfProject>("/api/versions/:project/snapshot", async ({ params, body }) => {
    const isSaved = await scores.saveVersion(
      await existingProject(paths, params.project),
      textOf(body, "label").trim(),
    );
    if (!isSaved) throw new Refusal(404, "This project has no score.svg.");
    return { ok: true };
  });
}

function textOf(body: unknown, name: string): string {
  const value = isObject(body) ? body[name] : undefined;
  return typeof value === "string" ? value : "";
}
