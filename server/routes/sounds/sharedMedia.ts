/** Media that belong to no single project: the shared folders, and a folder that the host opens for a while. */
import { join } from "node:path";
import type { FastifyInstance } from "fastify";
import { isObject } from "../../jsonObject.ts";
import { isThere } from "../../projects/isThere.ts";
import { listFolder } from "../../projects/listFolder.ts";
import type { ProjectFolders } from "../../projects/projectsFolder.ts";
import { absoluteFolder } from "../../settings/readSettings.ts";
import { nothingHere, pathNames, sendOnlyFile } from "../replies/staticFiles.ts";
import { hostOnly } from "../requests/hostDoor.ts";
import { inNaturalOrder, isAudioFile } from "./audioFiles.ts";

const method = ["GET", "HEAD"];

export interface SharedMedia {
  /** A folder with more audio, for as long as the server runs. */
  external: string | null;
  /** Where audio is looked for after a project's own folder. */
  audioFolders(): string[];
}

/**
 * The returned object is shared state: `serveAudioFolder` sets `external` on it, and the routes
 * and `audioFolders` read it at each request. A change therefore holds from the next request on,
 * and the object must be passed on itself, not as a copy.
 */
export function serveSharedMedia(http: FastifyInstance, folders: ProjectFolders): SharedMedia {
  const sharedFolders = () => [folders.userDir, folders.demosDir].map((folder) => join(folder, "shared"));
  const media: SharedMedia = {
    external: null,
    // The order is the rank: the host's folder, then the user's shared one, then that of the
    // demos.
    audioFolders: () => [
      ...(media.external === null ? [] : [media.external]),
      ...sharedFolders().map((folder) => join(folder, "audio")),
    ],
  };

  http.route({
    method,
    url: "/shared/*",
    handler: async (request, reply) => {
      const [, kind = "", ...names] = pathNames(request.url);
      // A kind without a name after it is refused, so "/shared/audio/" lists nothing.
      if (!["audio", "text", "video"].includes(kind) || names.length === 0) throw nothingHere();
      const [own = "", demos = ""] = sharedFolders().map((folder) => join(folder, kind, ...names));
      // The user's file hides a demo file of the same name. If neither exists, the demo path is
      // passed on and `sendOnlyFile` has to answer for it.
      return sendOnlyFile(request, reply, (await isThere(own)) ? own : demos);
    },
  });

  http.route({
    method,
    url: "/ext-audio/*",
    handler: (request, reply) => {
      const [, ...names] = pathNames(request.url);
      // The opened folder may hold other things as well, so only names of audio files are
      // answered.
      if (media.external === null || !isAudioFile(names.at(-1) ?? "")) throw nothingHere();
      return sendOnlyFile(request, reply, join(media.external, ...names));
    },
  });
  return media;
}

/** The folder that the host opens for a while. */
export function serveAudioFolder(http: FastifyInstance, media: SharedMedia): void {
  http.get("/api/audio-search-path", async () => ({
    active: media.external !== null,
    path: media.external ?? "",
  }));
  // The test for the host runs on arrival, before the body is read.
  http.post("/api/audio-search-path", { onRequest: hostOnly }, async ({ body }) => {
    const text = isObject(body) && typeof body["audioPath"] === "string" ? body["audioPath"].trim() : "";
    if (text === "") return { ok: false, error: "A folder is needed." };
    const path = absoluteFolder(text);
    const listing = await listFolder(path);
    if (!listing) return { ok: false, error: "There is no such folder.", path };
    // Set only once the folder could be listed: after a failed attempt, the folder opened before
    // stays in use.
    media.external = path;
    return {
      ok: true,
      path,
      directories: listing.folders,
      files: inNaturalOrder(listing.files.filter(isAudioFile)),
    };
  });
  http.delete("/api/audio-search-path", { onRequest: hostOnly }, async () => {
    media.external = null;
    return { ok: true };
  });
}
