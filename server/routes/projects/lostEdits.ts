/** What the page has done to a drawing, and another program has written over. */
import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import type { Scores } from "../../projects/score/scores.ts";
import { existingProject } from "./existingProject.ts";

type OfProject = { Params: { project: string } };

/**
 * The page asks what was lost from a drawing, then answers in one of two ways: leave it lost, or
 * bring it back. Each route makes sure of the project before it asks `scores`.
 */
export function serveLostEdits(
  http: FastifyInstance,
  paths: ProjectPaths,
  scores: Scores,
  decided: (project: string) => void,
): void {
  http.get<OfProject & { Querystring: { file?: string } }>(
    "/api/lost-cues/:project",
    async ({ params, query }) => {
      const project = await existingProject(paths, params.project);
      return { ok: true, lost: await scores.lostEdits(project, query.file ?? "score.svg") };
    },
  );

  http.post<OfProject>("/api/lost-cues/:project/leave", async ({ params, body }) => {
    const project = await existingProject(paths, params.project);
    await scores.leaveLostEdits(project, fileIn(body));
    decided(project);
    return { ok: true };
  });

  http.post<OfProject>("/api/lost-cues/:project/again", async ({ params, body, ip }) => {
    const project = await existingProject(paths, params.project);
    await scores.bringBack(project, fileIn(body), ip);
    // Comes after the edits are back, so whoever hears of it can look at the drawing at once. If
    // bringing them back fails, nobody is told.
    decided(project);
    return { ok: true };
  });
}

/**
 * Turns whatever the body holds into text, so `scores` gets a string even when the page sends a
 * number.
 */
const fileIn = (body: unknown) => String(isObject(body) ? body["file"] : "");
