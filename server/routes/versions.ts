/** Earlier states of a project's score. */
import type { FastifyInstance } from "fastify";
import type { ProjectPaths } from "../projects/projectPaths.ts";
import type { Scores } from "../projects/scores.ts";
import { Refusal } from "./makeHttp.ts";

type ToProject = { Params: { name: string } };

export function registerVersionRoutes(http: FastifyInstance, paths: ProjectPaths, scores: Scores): void {
  http.get<ToProject>("/api/versions/:name", async ({ params }) => {
    if (!paths.findProject(params.name)) throw new Refusal(404, `Project "${params.name}" not found.`);
    return { ok: true, versions: await scores.versions(params.name) };
  });

  http.post<ToProject & { Body?: { file?: unknown } }>(
    "/api/versions/:name/restore",
    async ({ params, body }) => {
      const isRestored = await scores.restore(params.name, String(body?.file ?? ""));
      if (!isRestored) throw new Refusal(404, "There is no such version.");
      return { ok: true };
    },
  );

  http.post<ToProject & { Body?: { label?: unknown } }>(
    "/api/versions/:name/snapshot",
    async ({ params, body }) => {
      const isSaved = await scores.saveVersion(params.name, String(body?.label ?? "").trim());
      if (!isSaved) throw new Refusal(404, "This project has no score.svg.");
      return { ok: true };
    },
  );
}
