import { stat } from "node:fs/promises";
import { join } from "node:path";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import { nameOnDisk } from "../../../common/projectName.ts";
import { listFolder } from "../../projects/listFolder.ts";
import { decodePathElements, type ProjectPaths } from "../../projects/projectPaths.ts";
import { isPacked, unpackedSize } from "../../projects/score/packedDrawing.ts";
import { Refusal } from "../requests/refusal.ts";
import { htmlPage } from "./contentTypes.ts";
import { folderListing } from "./folderListing.ts";
import { sendFile } from "./sendFile.ts";

const method = ["GET", "HEAD"];

/** "/scores/": every project's own files, and listings of its folders. */
export function serveProjectFiles(
  http: FastifyInstance,
  paths: ProjectPaths,
  listProjects: () => Promise<readonly string[]>,
  /** Called when somebody asks whether the score has been saved. */
  seeSave: (project: string) => unknown = () => {},
): void {
  http.get("/scores", (_request, reply) => reply.redirect("/scores/"));
  http.route({
    method,
    url: "/scores/*",
    handler: async (request, reply) => {
      const [, project, ...names] = pathNames(request.url);
      if (project === undefined)
        return sendListing(reply, ["scores"], { folders: await listProjects(), files: [] });
      const path = await fileOf(paths, project, names);
      if (names.join("/") === "score.svg" && request.method === "HEAD") seeSave(project);
      if (names.length > 0) return sendFound(request, reply, path);
      // One project must not have two names: each would have notes of its own.
      const name = nameOnDisk(project, await listProjects());
      return name === project
        ? sendFound(request, reply, path)
        : reply.redirect(`/scores/${encodeURIComponent(name)}/`);
    },
  });
}

/** When a score is saved, every screen of the room reloads: what cannot have changed is not asked for again. */
const KEPT = [
  // Their names change with their contents.
  { folder: "client/chunks/", rule: "max-age=31536000, immutable" },
  { folder: "assets/icons/", rule: "max-age=86400" },
];

/** The pages, scripts and pictures of the client itself, and the help site. */
export function serveClient(http: FastifyInstance, publicDir: string): void {
  http.route({
    method,
    url: "/*",
    handler: (request, reply) => {
      const names = pathNames(request.url);
      const kept = KEPT.find(({ folder }) => names.join("/").startsWith(folder));
      return sendPage(request, reply, join(publicDir, ...names), kept?.rule);
    },
  });
  http.route({
    method,
    url: "/host.html",
    handler: (request, reply) => sendPage(request, reply, join(publicDir, "host")),
  });
  http.get("/velmora/docs", (_request, reply) => reply.redirect("/velmora/docs/"));
  http.route({
    method,
    url: "/velmora/docs/*",
    handler: async (request, reply) => {
      const [, , ...names] = pathNames(request.url);
      const path = join(publicDir, "docs/site", ...names);
      // Its pages link to each other relative to their folders.
      const isOpenFolder = !withoutQuery(request.url).endsWith("/") && (await look(path))?.isFolder;
      return isOpenFolder ? reply.redirect(`${withoutQuery(request.url)}/`) : sendPage(request, reply, path);
    },
  });
}

/** The host's console, and what it is made of. The start page is not there: in it, scores run their scripts. */
export function serveConsole(http: FastifyInstance, publicDir: string): void {
  http.get("/", (_request, reply) => reply.redirect("/host"));
  for (const url of ["/host", "/host/*", "/client/*", "/early/*", "/styles/*", "/favicon.svg"])
    http.route({
      method,
      url,
      handler: (request, reply) => sendPage(request, reply, join(publicDir, ...pathNames(request.url))),
    });
}

/** A folder's address answers its "index.html". */
async function sendPage(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string,
  cacheRule = "no-cache",
): Promise<FastifyReply> {
  const found = await look(path);
  const file = found?.isFolder ? await look(join(path, "index.html")) : found;
  if (!file || file.isFolder) throw nothingHere();
  reply.header("cache-control", cacheRule);
  return sendFile(request, reply, file, file.path.endsWith(".html") ? htmlPage : undefined);
}

/** A file, or the listing of a folder whose address ends in "/". */
async function sendFound(request: FastifyRequest, reply: FastifyReply, path: string): Promise<FastifyReply> {
  const found = await look(path);
  const address = withoutQuery(request.url);
  if (!found) throw nothingHere();
  if (found.isFolder) {
    if (!address.endsWith("/")) return reply.redirect(`${address}/`);
    const listing = await listFolder(found.path);
    return sendListing(reply, pathNames(address), listing ?? { folders: [], files: [] });
  }
  if (address.endsWith("/")) throw nothingHere();
  return sendFile(request, reply, found);
}

/** A file alone: folders are not shown. */
export async function sendOnlyFile(
  request: FastifyRequest,
  reply: FastifyReply,
  path: string | undefined,
): Promise<FastifyReply> {
  const found = path === undefined ? undefined : await look(path);
  if (!found || found.isFolder || withoutQuery(request.url).endsWith("/")) throw nothingHere();
  return sendFile(request, reply, found);
}

/** The plain names in an address. Hidden files are not there for anybody. */
export function pathNames(url: string): string[] {
  const path = withoutQuery(url).slice(1);
  if (path === "") return [];
  try {
    const names = decodePathElements(path);
    if (!names.some((name) => name.startsWith("."))) return names;
  } catch {}
  throw nothingHere();
}

function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, "");
}

export function nothingHere(): Refusal {
  return new Refusal(404, "There is nothing at this address.");
}

/** Only what belongs to a project: beside the projects may lie anything. */
async function fileOf(paths: ProjectPaths, project: string, names: readonly string[]): Promise<string> {
  try {
    if (await paths.findProject(project)) return await paths.resolveProjectFile(project, ...names);
  } catch {}
  throw nothingHere();
}

function sendListing(
  reply: FastifyReply,
  address: readonly string[],
  { folders, files }: { folders: readonly string[]; files: readonly string[] },
): FastifyReply {
  const entries = [
    ...folders.map((name) => ({ name, isFolder: true })),
    ...files.map((name) => ({ name, isFolder: false })),
  ];
  return reply.type(htmlPage.type).send(folderListing(address, entries));
}

async function look(path: string) {
  const stats = await stat(path).catch(() => undefined);
  // Packed drawings are asked for, and sent, as what they hold.
  if (!stats && /\.svg$/i.test(path)) return look(`${path}z`);
  if (!stats?.isFile() && !stats?.isDirectory()) return undefined;
  const size = isPacked(path) && stats.isFile() ? await unpackedSize(path) : stats.size;
  return { path, size, modified: stats.mtimeMs, isFolder: stats.isDirectory() };
}
