/** The whole lists of annotations and audio objects, as score pages load and save them. */
import type { Readable } from "node:stream";
import type { FastifyInstance, FastifyRequest } from "fastify";
import type { Contributions } from "../projects/contributions.ts";
import type { ProjectPaths } from "../projects/projectPaths.ts";
import { existingProject } from "./existingProject.ts";
import { readLargeBody } from "./largeBody.ts";
import { MEGABYTE, Refusal } from "./makeHttp.ts";

type OfProject = { Params: { project: string } };

export function serveContributions(http: FastifyInstance, paths: ProjectPaths, lists: Contributions): void {
  // Fastify keeps parser changes inside the registered scope, so routes outside it still read JSON
  // in their own way.
  http.register(async (scope) => {
    // Lists of ink are large: they are read in steps, off the path of the room's messages.
    scope.removeContentTypeParser("application/json");
    // A request without a content-length header announces 0 here; the limit of 100 megabytes is
    // handed over separately.
    scope.addContentTypeParser("application/json", (request: FastifyRequest, pieces: Readable) =>
      readLargeBody(pieces, Number(request.headers["content-length"] ?? 0), 100 * MEGABYTE),
    );

    for (const [path, list] of [
      ["annotations", lists.annotations],
      ["audio-objects", lists.audioObjects],
    ] as const) {
      scope.get<OfProject>(`/api/${path}/:project`, async ({ params }, reply) => {
        // The list comes as JSON text and is set into the reply unparsed, so it must be a complete
        // JSON value or the whole answer breaks.
        const items = await list.itemsText(await existingProject(paths, params.project));
        return reply
          .type("application/json; charset=utf-8")
          .send(`{"version":1,"savedAt":${Date.now()},"items":${items}}`);
      });

      scope.post<OfProject>(`/api/${path}/:project`, async ({ params, body }) => {
        // Comes before the list is touched, so an unknown project ends in a 404 and nothing is
        // posted for it.
        const project = await existingProject(paths, params.project);
        // Whatever is not a Buffer, such as a missing body, is posted as empty text.
        const text = Buffer.isBuffer(body) ? body : Buffer.alloc(0);
        // The order sorts the failures: broken JSON is the sender's fault, errors with a `code`,
        // as Node's file system throws them, become a 500 with an explanation, and the rest is
        // thrown on unchanged.
        const outcome = await list.post(project, text).catch((error: unknown) => {
          if (error instanceof SyntaxError) throw new Refusal(400, "The request is not complete JSON.");
          const isDiskError = error instanceof Error && "code" in error;
          if (!isDiskError) throw error;
          throw new Refusal(
            500,
            "The server cannot write this list now. It keeps it in memory and tries again.",
          );
        });
        if (outcome === null) throw new Refusal(400, "items must be a list");
        if (outcome === "reloaded") {
          throw new Refusal(
            409,
            "Another program has changed this list. Its items are shown now; please try again.",
          );
        }
        return { ok: true };
      });
    }
  });
}
