/** How long sounds look, so that no page has to fetch a whole one for its picture. */
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { FastifyInstance } from "fastify";
import { appFolder } from "../../appFolder.ts";
import type { ProjectPaths } from "../../projects/projectPaths.ts";
import { existingProject } from "../projects/existingProject.ts";
import { nothingHere, pathNames } from "../replies/staticFiles.ts";
import { isAudioFile } from "./audioFiles.ts";

/** Looks that are kept: each takes 64 kB. */
const MOST_KEPT = 200;

export interface SoundPlaces {
  readonly paths: ProjectPaths;
  /** Folders that are looked at when a project has no such sound of its own. */
  otherFolders(): readonly string[];
}

/** By file and its version. A whole room asks for the same at one time. */
const looks = new Map<string, Promise<Uint8Array>>();

/** One file after the other: each keeps a core busy for a second. */
let lastLook: Promise<unknown> = Promise.resolve();

export function serveAudioLooks(http: FastifyInstance, { paths, otherFolders }: SoundPlaces): void {
  http.get("/api/audio-look/*", async ({ url }, reply) => {
    const [, , name, ...file] = pathNames(url);
    if (!isAudioFile(file.at(-1) ?? "")) throw nothingHere();
    const own = await paths.resolveProjectFile(await existingProject(paths, name), "audio", ...file);
    for (const path of [own, ...otherFolders().map((folder) => join(folder, ...file))]) {
      const found = await stat(path).catch(() => null);
      if (!found?.isFile()) continue;
      const look = await lookAt(path, `${found.mtimeMs} ${found.size} ${path}`);
      return reply.type("application/octet-stream").send(Buffer.from(look));
    }
    throw nothingHere();
  });
}

function lookAt(path: string, key: string): Promise<Uint8Array> {
  const known = looks.get(key);
  if (known) return known;
  const look = lastLook.then(() => traceInThread(path));
  lastLook = look.catch(() => {});
  looks.set(key, look);
  const [oldest] = looks.keys();
  if (looks.size > MOST_KEPT) looks.delete(oldest!);
  look.catch(() => looks.delete(key));
  return look;
}

/** It goes through the whole file, and would hold up the room's clock. */
function traceInThread(path: string): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(join(appFolder, "dist/server/audioLookThread.js"), { workerData: path });
    thread.unref();
    thread.on("message", resolve);
    thread.on("error", reject);
    thread.on("exit", () => reject(new Error(`[audio] ${path} has not been read to its end`)));
  });
}
