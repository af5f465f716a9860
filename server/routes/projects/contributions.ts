/** The whole lists of annotations and audio objects, as score pages load and save them. */
import type { Readable } from "node:stream";
import type { FastifyInstance, FastifyRequest } from "fastify";
import { REQUESTED } from "../../limits.ts";
import type { Contributions } from "../../projects/lists/contributions.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { HeldText } from "../replies/heldText.ts";
import { giveBack, readLargeBody } from "../requests/largeBody.ts";
import { Refusal } from "../requests/refusal.ts";
import { existingProject } from "./existingProject.ts";

type OfProject = { Params: { project: string } };

/** By the list's members. */
const answers = new WeakMap<Buffer, HeldText>();

export function serveContributions(http: FastifyInstance, paths: ProjectPaths, lists: Contributions): void {
  // Fastify keeps parsers to the scope they are added in, so other routes go on getting parsed
  // JSON while these get the bytes.
  http.register(async (scope) => {
    // Lists of ink are large: they are read in steps, off the path of the room's messages.
    scope.removeContentTypeParser("application/json");
    scope.addContentTypeParser("application/json", (request: FastifyRequest, pieces: Readable) =>
      readLargeBody(pieces, Number(request.headers["content-length"] ?? 0), REQUESTED.list),
    );

    for (const [path, list] of [
      ["annotations", lists.annotations],
      ["audio-objects", lists.audioObjects],
    ] as const) {
      scope.get<OfProject>(`/api/${path}/:project`, async (request, reply) => {
        const project = await existingProject(paths, request.params.project);
        // A project without a list is answered with an empty one, not with 404. That Buffer is new
        // each time, so its answer is not found again below.
        const members = (await list.membersText(project)) ?? Buffer.from('"items":[]');
        // Found by the Buffer object, not by its bytes: while the list hands out the same Buffer,
        // the same answer with the same savedAt is sent. The entry can go once nobody holds the
        // Buffer.
        const answer = answers.get(members) ?? answerOf(members);
        answers.set(members, answer);
        return answer.send(request, reply);
      });

      scope.post<OfProject>(`/api/${path}/:project`, async ({ params, body }) => {
        const project = await existingProject(paths, params.project);
        const text = Buffer.isBuffer(body) ? body : Buffer.alloc(0);
        // The list parses the bytes itself, so broken JSON shows up here as a SyntaxError. Errors
        // with a code count as the disk's, and the rest go on unchanged.
        const isList = await list.post(project, text).catch((error: unknown) => {
          if (error instanceof SyntaxError) throw new Refusal(400, "The request is not complete JSON.");
          const isDiskError = error instanceof Error && "code" in error;
          if (!isDiskError) throw error;
          throw new Refusal(
            500,
            "The server cannot write this list now. It keeps it in memory and tries again.",
          );
        });
        // Only after the list is done with the bytes, and before the check, so that a body without
        // a list of items is given back as well.
        giveBack(text);
        if (!isList) throw new Refusal(400, "items must be a list");
        return { ok: true };
      });
    }
  });
}

/**
 * Wraps members that come without braces: "items":[] becomes {"version":1,"savedAt":…,"items":[]}.
 * The time is that of making the answer, and HeldText gets the same one.
 */
function answerOf(members: Buffer): HeldText {
  const now = Date.now();
  const head = Buffer.from(`{"version":1,"savedAt":${now},`);
  return new HeldText(Buffer.concat([head, members, Buffer.from("}")]), now);
}
