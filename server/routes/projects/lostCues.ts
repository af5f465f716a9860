/** Cues that were saved in the page, and that another program has written over. */
import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import type { Scores } from "../../projects/score/scores.ts";
import { existingProject } from "./existingProject.ts";

type OfProject = { Params: { project: string } };

/**
 * The page first asks which cues a drawing has lost, and can then let them go. Both routes check
 * the project first, so an unknown one is refused before `scores` is asked.
 */
export function serveLostCues(
  http: FastifyInstance,
  paths: ProjectPaths,
  scores: Scores,
  left: (project: string) => void,
): void {
  http.get<OfProject & { Querystring: { file?: string } }>(
    "/api/lost-cues/:project",
    async ({ params, query }) => {
      const project = await existingProject(paths, params.project);
      // Without a file in the query, the question is about score.svg.
      return { ok: true, cues: await scores.lostCues(project, query.file ?? "score.svg") };
    },
  );

  http.post<OfProject>("/api/lost-cues/:project/leave", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    await scores.leaveLostCues(project, String(isObject(body) ? body["file"] : ""));
    // Reached only when leaving them has succeeded, so nobody is told of a decision that failed.
    left(project);
    return { ok: true };
  });
}
