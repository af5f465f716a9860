/*
 * Answers GET and HEAD requests for projects below "/scores/" and, where no other route fits, for
 * the built web root. Both routes split the address into names, turn these into a path and ask
 * `look` what lies there. `sendPath` shows a folder as a listing, whereas `sendOwnPage` only gives
 * its "index.html". An unreadable address and a missing file end in the same 404 answer.
 */
import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import { contentTypeOf, htmlPage } from "./contentTypes.ts";
import { folderListing } from "./folderListing.ts";
import { readPathNames } from "./requestPath.ts";
import { sendFile } from "./sendFile.ts";

const method = ["GET", "HEAD"];

export interface StaticFolders {
  /** The built web root. */
  readonly publicDir: string;
  /** Where a path below "/scores/" lies, its first name being the project's; undefined for none. */
  findInScores(names: readonly string[]): string | undefined;
  /** The names that "/scores/" lists. */
  listProjects(): Promise<readonly string[]>;
}

export function serveStaticFiles(http: FastifyInstance, folders: StaticFolders): void {
  http.route({
    method,
    url: "/scores/*",
    handler: async (request, reply) => {
      // "/scores/Tide/score.svg" leaves "Tide" and "score.svg"; "/scores/" leaves nothing and
      // lists the projects.
      const names = readPathNames(request.url)?.slice(1);
      if (!names) return notFound(reply);
      if (names.length === 0) {
        const projects = await folders.listProjects();
        const entries = projects.map((name) => ({ name, isFolder: true }));
        return reply.type(htmlPage.type).send(folderListing(["scores"], entries));
      }
      return sendPath(request, reply, folders.findInScores(names));
    },
  });
  http.route({
    method,
    url: "/*",
    handler: (request, reply) => {
      const names = readPathNames(request.url);
      return names ? sendOwnPage(request, reply, join(folders.publicDir, ...names)) : notFound(reply);
    },
  });
}

/** One of the server's own files, or the page "index.html" of a folder. */
async function sendOwnPage(request: FastifyRequest, reply: FastifyReply, path: string) {
  const found = await look(path);
  const file = found?.isFolder ? await look(join(path, "index.html")) : found;
  // The second test is for a folder that is itself called "index.html".
  if (!file || file.isFolder) return notFound(reply);
  return sendFile(request, reply, file, file.path.endsWith(".html") ? htmlPage : contentTypeOf(file.path));
}

/** A file, or the listing of a folder whose address ends in "/". */
export async function sendPath(request: FastifyRequest, reply: FastifyReply, path: string | undefined) {
  const found = path === undefined ? undefined : await look(path);
  if (!found) return notFound(reply);
  // Without the query, as "/scores/Tide?at=/" would otherwise seem to end in a slash.
  const address = request.url.replace(/\?.*$/s, "");
  if (!found.isFolder) return address.endsWith("/") ? notFound(reply) : sendFile(request, reply, found);
  // Without the final slash, a browser would resolve relative links on the page against the parent
  // folder.
  if (!address.endsWith("/")) return reply.redirect(`${address}/`);
  const names = readPathNames(address) ?? [];
  return reply.type(htmlPage.type).send(folderListing(names, await listFolder(found.path)));
}

export async function look(path: string) {
  const stats = await stat(path).catch(() => undefined);
  // Whatever is neither a file nor a folder, such as a socket, counts as missing.
  if (!stats?.isFile() && !stats?.isDirectory()) return undefined;
  return { path, size: stats.size, modified: stats.mtimeMs, isFolder: stats.isDirectory() };
}

async function listFolder(path: string) {
  const names = (await readdir(path)).filter((name) => !name.startsWith(".")).sort();
  const found = await Promise.all(names.map((name) => look(join(path, name))));
  // `Promise.all` keeps the order, so `found[at]` belongs to `name`. Entries that vanished since
  // the folder was read are dropped.
  return names.flatMap((name, at) => {
    const entry = found[at];
    return entry ? [{ name, isFolder: entry.isFolder }] : [];
  });
}

export function notFound(reply: FastifyReply) {
  return reply.code(404).send({ error: "There is nothing at this address." });
}
