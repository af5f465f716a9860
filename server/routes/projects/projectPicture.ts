import { stat } from "node:fs/promises";
import type { FastifyInstance } from "fastify";
import { isScoreFile } from "../../projects/isProjectFolder.ts";
import { listFolder } from "../../projects/listFolder.ts";
import { listPages } from "../../projects/pageFiles.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { sendOnlyFile } from "../replies/staticFiles.ts";
import { existingProject } from "./existingProject.ts";

/** In bytes. A larger drawing takes a phone long to draw, and a list may show many. */
const LARGEST = 2 ** 20;

/** The drawing by which a list shows a project; an answer without one if there is none, or none that is small enough. */
export function serveProjectPictures(http: FastifyInstance, paths: ProjectPaths): void {
  http.get<{ Params: { project: string } }>("/api/project-picture/:project", async (request, reply) => {
    const name = await existingProject(paths, request.params.project);
    const drawing = await firstDrawing(paths, name);
    const size = drawing && (await stat(drawing).catch(() => null))?.size;
    return size && size <= LARGEST ? sendOnlyFile(request, reply, drawing) : reply.code(204).send();
  });
}

/** The score; of a project of pages, the one that it begins with. */
async function firstDrawing(paths: ProjectPaths, name: string): Promise<string | undefined> {
  const scores = (await listFolder(await paths.resolveProjectFile(name)))?.files.filter(isScoreFile) ?? [];
  const score = scores.includes("score.svg") ? "score.svg" : scores[0];
  if (score) return paths.resolveProjectFile(name, score);
  const pages = await listPages(paths, name);
  const page = pages.includes("home") ? "home" : pages[0];
  return page && paths.resolveProjectFile(name, "pages", `${page}.svg`);
}
